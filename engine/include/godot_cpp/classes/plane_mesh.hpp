// A flat rectangle that faces along one of the axes.
#pragma once

#include <godot_cpp/classes/primitive_mesh.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class PlaneMesh : public PrimitiveMesh {
	GDCLASS(PlaneMesh, PrimitiveMesh)

public:
	enum Orientation {
		FACE_X = 0,
		FACE_Y = 1,
		FACE_Z = 2,
	};

	ENGINE_VALUE(Vector2, size, 2, 2)
	ENGINE_VALUE(Vector3, center_offset)
	ENGINE_VALUE(PlaneMesh::Orientation, orientation, FACE_Y)

	AABB _get_aabb() const override;

protected:
	static void _bind_methods();
};

} // namespace godot

VARIANT_ENUM_CAST(PlaneMesh::Orientation);
