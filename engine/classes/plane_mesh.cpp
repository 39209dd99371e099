// A flat rectangle that faces along one of the axes.
#include <godot_cpp/classes/plane_mesh.hpp>

#include "core/engine_class.hpp"

// Describes a flat rectangle and works out the box around it.
ENGINE_CLASS(PlaneMesh)

namespace godot {

AABB PlaneMesh::_get_aabb() const {
	// The side along the facing axis is zero: size (2, 4) gives (0, 4, 2), (2, 0, 4) or (2, 4, 0)
	// for X, Y and Z.
	const Vector3 extent = orientation == FACE_X ? Vector3(0, size.y, size.x)
			: orientation == FACE_Y				 ? Vector3(size.x, 0, size.y)
												 : Vector3(size.x, size.y, 0);
	return AABB(center_offset - extent / 2, extent);
}

void PlaneMesh::_bind_methods() {
	BIND_VALUE(size);
	BIND_VALUE(center_offset);
	BIND_VALUE(orientation, PROPERTY_HINT_ENUM, "Face X,Face Y,Face Z");
	BIND_ENUM_CONSTANT(FACE_X);
	BIND_ENUM_CONSTANT(FACE_Y);
	BIND_ENUM_CONSTANT(FACE_Z);
}

} // namespace godot
