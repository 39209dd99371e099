// The base of solids that are cut out of each other.
#pragma once

#include <godot_cpp/classes/geometry_instance3d.hpp>

namespace godot {

class CSGShape3D : public GeometryInstance3D {
	GDCLASS(CSGShape3D, GeometryInstance3D)

public:
	enum Operation {
		OPERATION_UNION = 0,
		OPERATION_INTERSECTION = 1,
		OPERATION_SUBTRACTION = 2,
	};

	ENGINE_VALUE(CSGShape3D::Operation, operation, OPERATION_UNION)
	ENGINE_VALUE_AS(bool, use_collision, set_use_collision, is_using_collision, false)

protected:
	static void _bind_methods();
};

} // namespace godot

VARIANT_ENUM_CAST(CSGShape3D::Operation);
