// A shape and where it stands or goes, to ask the 3D space about.
#pragma once

#include <godot_cpp/core/space_question.hpp>

namespace godot {

class Resource;

class PhysicsShapeQueryParameters3D : public engine::SpaceQuestion {
	GDCLASS(PhysicsShapeQueryParameters3D, RefCounted)

	ENGINE_RESOURCE(Resource, shape)
	ENGINE_VALUE(Transform3D, transform)
	ENGINE_VALUE(Vector3, motion)
	/// How much wider the shape is than it says.
	ENGINE_VALUE(float, margin, 0.0f)

protected:
	static void _bind_methods();
};

} // namespace godot
