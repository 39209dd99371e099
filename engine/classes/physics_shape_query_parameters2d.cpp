// A shape and where it stands or goes, to ask the 2D space about.
#include <godot_cpp/classes/physics_shape_query_parameters2d.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/resource.hpp>

ENGINE_CLASS(PhysicsShapeQueryParameters2D)

namespace godot {

ENGINE_RESOURCE_ACCESS(PhysicsShapeQueryParameters2D, Resource, shape)

void PhysicsShapeQueryParameters2D::_bind_methods() {
	bind_question(get_class_static());
	BIND_VALUE(shape);
	BIND_VALUE(transform);
	BIND_VALUE(motion);
	BIND_VALUE(margin);
}

} // namespace godot
