// A spring between two 2D bodies.
#include <godot_cpp/classes/damped_spring_joint2d.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(DampedSpringJoint2D)

namespace godot {

void DampedSpringJoint2D::_bind_methods() {
	BIND_VALUE(length);
	BIND_VALUE(rest_length);
	BIND_VALUE(stiffness);
	BIND_VALUE(damping);
}

} // namespace godot
