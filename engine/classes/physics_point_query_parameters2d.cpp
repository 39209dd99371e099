// A place to ask the 2D space about.
#include <godot_cpp/classes/physics_point_query_parameters2d.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(PhysicsPointQueryParameters2D)

namespace godot {

void PhysicsPointQueryParameters2D::_bind_methods() {
	bind_question(get_class_static());
	BIND_VALUE(position);
}

} // namespace godot
