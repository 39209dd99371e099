// Pins two 2D bodies to one spot, about which they turn.
#pragma once

#include <godot_cpp/classes/joint2d.hpp>

namespace godot {

class PinJoint2D : public Joint2D {
	GDCLASS(PinJoint2D, Joint2D)

	ENGINE_VALUE(float, softness, 0.0f)
	ENGINE_FLAG(angular_limit_enabled, false)
	ENGINE_VALUE(float, angular_limit_lower, 0.0f)
	ENGINE_VALUE(float, angular_limit_upper, 0.0f)
	ENGINE_FLAG(motor_enabled, false)
	ENGINE_VALUE(float, motor_target_velocity, 0.0f)

protected:
	static void _bind_methods();
};

} // namespace godot
