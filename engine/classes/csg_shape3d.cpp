// The base of solids that are cut out of each other.
#include <godot_cpp/classes/csg_shape3d.hpp>

#include "core/engine_class.hpp"

ENGINE_ABSTRACT_CLASS(CSGShape3D)

namespace godot {

void CSGShape3D::_bind_methods() {
	BIND_VALUE(operation, PROPERTY_HINT_ENUM, "Union,Intersection,Subtraction");
	BIND_PROPERTY(use_collision, set_use_collision, is_using_collision);
	BIND_ENUM_CONSTANT(OPERATION_UNION);
	BIND_ENUM_CONSTANT(OPERATION_INTERSECTION);
	BIND_ENUM_CONSTANT(OPERATION_SUBTRACTION);
}

} // namespace godot
