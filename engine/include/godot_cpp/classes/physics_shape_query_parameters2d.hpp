// A shape and where it stands or goes, to ask the 2D space about.
#pragma once

#include <godot_cpp/core/space_question.hpp>

namespace godot {

class Resource;

class PhysicsShapeQueryParameters2D : public engine::SpaceQuestion {
	GDCLASS(PhysicsShapeQueryParameters2D, RefCounted)

	ENGINE_RESOURCE(Resource, shape)
	ENGINE_VALUE(Transform2D, transform)
	ENGINE_VALUE(Vector2, motion)
	/// How much wider the shape is than it says.
	ENGINE_VALUE(float, margin, 0.0f)

protected:
	static void _bind_methods();
};

} // namespace godot
