// A place to ask the 3D space about.
#include <godot_cpp/classes/physics_point_query_parameters3d.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(PhysicsPointQueryParameters3D)

namespace godot {

void PhysicsPointQueryParameters3D::_bind_methods() {
	bind_question(get_class_static());
	BIND_VALUE(position);
}

} // namespace godot
