// A place to ask the 2D space about.
#pragma once

#include <godot_cpp/core/space_question.hpp>

namespace godot {

class PhysicsPointQueryParameters2D : public engine::SpaceQuestion {
	GDCLASS(PhysicsPointQueryParameters2D, RefCounted)

	ENGINE_VALUE(Vector2, position)

protected:
	static void _bind_methods();
};

} // namespace godot
