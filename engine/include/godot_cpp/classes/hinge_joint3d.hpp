// A hinge between two 3D bodies, with a motor that turns it.
#pragma once

#include <godot_cpp/classes/joint3d.hpp>

namespace godot {

// Keeps the hinge's numbers and switches in two arrays, with the enums Param and Flag as their
// indices.
class HingeJoint3D : public Joint3D {
	GDCLASS(HingeJoint3D, Joint3D)

public:
	enum Param {
		PARAM_BIAS = 0,
		PARAM_LIMIT_UPPER = 1,
		PARAM_LIMIT_LOWER = 2,
		PARAM_LIMIT_BIAS = 3,
		PARAM_LIMIT_SOFTNESS = 4,
		PARAM_LIMIT_RELAXATION = 5,
		PARAM_MOTOR_TARGET_VELOCITY = 6,
		PARAM_MOTOR_MAX_IMPULSE = 7,
		// The size of params; valid indices end at 7.
		PARAM_MAX = 8,
	};
	enum Flag {
		FLAG_USE_LIMIT = 0,
		FLAG_ENABLE_MOTOR = 1,
		FLAG_MAX = 2,
	};

	void set_param(HingeJoint3D::Param p_param, float p_value);
	float get_param(HingeJoint3D::Param p_param) const;
	void set_flag(HingeJoint3D::Flag p_flag, bool p_enabled);
	bool get_flag(HingeJoint3D::Flag p_flag) const;

protected:
	static void _bind_methods();

private:
	static constexpr float QUARTER_TURN = 1.5707963f;
	// Stands in the order of Param: the upper limit, index 1, starts at 90 degrees in radians and
	// the lower, index 2, at minus that. Change both together.
	float params[PARAM_MAX] = {0.3f, QUARTER_TURN, -QUARTER_TURN, 0.3f, 0.9f, 1.0f, 1.0f, 1.0f};
	// Empty braces start both flags as false.
	bool flags[FLAG_MAX] = {};
};

} // namespace godot

VARIANT_ENUM_CAST(HingeJoint3D::Param);
VARIANT_ENUM_CAST(HingeJoint3D::Flag);
