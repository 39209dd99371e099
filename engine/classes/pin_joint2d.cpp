// Pins two 2D bodies to one spot, about which they turn.
#include <godot_cpp/classes/pin_joint2d.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(PinJoint2D)

namespace godot {

void PinJoint2D::_bind_methods() {
	BIND_VALUE(softness, PROPERTY_HINT_RANGE, "0.00,16,0.01,exp");
	BIND_FLAG(angular_limit_enabled);
	BIND_VALUE(angular_limit_lower, PROPERTY_HINT_RANGE, "-180,180,0.1,radians_as_degrees");
	BIND_VALUE(angular_limit_upper, PROPERTY_HINT_RANGE, "-180,180,0.1,radians_as_degrees");
	BIND_FLAG(motor_enabled);
	BIND_VALUE(motor_target_velocity);
}

} // namespace godot
