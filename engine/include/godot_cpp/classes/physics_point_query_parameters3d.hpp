// A place to ask the 3D space about.
#pragma once

#include <godot_cpp/core/space_question.hpp>

namespace godot {

class PhysicsPointQueryParameters3D : public engine::SpaceQuestion {
	GDCLASS(PhysicsPointQueryParameters3D, RefCounted)

	ENGINE_VALUE(Vector3, position)

protected:
	static void _bind_methods();
};

} // namespace godot
