// A hinge between two 3D bodies, with a motor that turns it.
#include <godot_cpp/classes/hinge_joint3d.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/core/error_macros.hpp>

// Keeps the settings of a hinge joint in two arrays, one of numbers and one of switches, each
// indexed by its own enum. The setters and getters check the index before they touch an array. The
// binding code then gives the slots property names of their own, which lead back to the same four
// methods. Nothing here moves a body; the code only stores values and hands them out.
ENGINE_CLASS(HingeJoint3D)

namespace godot {

void HingeJoint3D::set_param(HingeJoint3D::Param p_param, float p_value) {
	// PARAM_MAX is refused too: it is the size of the array, one past the last slot.
	ERR_FAIL_INDEX((int)p_param, PARAM_MAX);
	params[p_param] = p_value;
}
float HingeJoint3D::get_param(HingeJoint3D::Param p_param) const {
	ERR_FAIL_INDEX_V((int)p_param, PARAM_MAX, 0.0f);
	return params[p_param];
}
void HingeJoint3D::set_flag(HingeJoint3D::Flag p_flag, bool p_enabled) {
	ERR_FAIL_INDEX((int)p_flag, FLAG_MAX);
	flags[p_flag] = p_enabled;
}
bool HingeJoint3D::get_flag(HingeJoint3D::Flag p_flag) const {
	ERR_FAIL_INDEX_V((int)p_flag, FLAG_MAX, false);
	return flags[p_flag];
}

void HingeJoint3D::_bind_methods() {
	BIND_METHOD(set_param, "param", "value");
	BIND_METHOD(get_param, "param");
	BIND_METHOD(set_flag, "flag", "enabled");
	BIND_METHOD(get_flag, "flag");

	// ADD_PROPERTYI passes the enum value along as the first argument, so that many properties can
	// share one pair of accessors. Writing "motor/max_impulse" thus calls
	// set_param(PARAM_MOTOR_MAX_IMPULSE, value).
	const auto param = [](const char *p_name, Param p_param) {
		ADD_PROPERTYI(PropertyInfo(Variant::FLOAT, p_name), "set_param", "get_param", p_param);
	};
	const auto flag = [](const char *p_name, Flag p_flag) {
		ADD_PROPERTYI(PropertyInfo(Variant::BOOL, p_name), "set_flag", "get_flag", p_flag);
	};
	param("params/bias", PARAM_BIAS);
	flag("angular_limit/enable", FLAG_USE_LIMIT);
	param("angular_limit/upper", PARAM_LIMIT_UPPER);
	param("angular_limit/lower", PARAM_LIMIT_LOWER);
	param("angular_limit/bias", PARAM_LIMIT_BIAS);
	param("angular_limit/softness", PARAM_LIMIT_SOFTNESS);
	param("angular_limit/relaxation", PARAM_LIMIT_RELAXATION);
	flag("motor/enable", FLAG_ENABLE_MOTOR);
	param("motor/target_velocity", PARAM_MOTOR_TARGET_VELOCITY);
	param("motor/max_impulse", PARAM_MOTOR_MAX_IMPULSE);

	BIND_ENUM_CONSTANT(PARAM_BIAS);
	BIND_ENUM_CONSTANT(PARAM_LIMIT_UPPER);
	BIND_ENUM_CONSTANT(PARAM_LIMIT_LOWER);
	BIND_ENUM_CONSTANT(PARAM_LIMIT_BIAS);
	BIND_ENUM_CONSTANT(PARAM_LIMIT_SOFTNESS);
	BIND_ENUM_CONSTANT(PARAM_LIMIT_RELAXATION);
	BIND_ENUM_CONSTANT(PARAM_MOTOR_TARGET_VELOCITY);
	BIND_ENUM_CONSTANT(PARAM_MOTOR_MAX_IMPULSE);
	BIND_ENUM_CONSTANT(PARAM_MAX);
	BIND_ENUM_CONSTANT(FLAG_USE_LIMIT);
	BIND_ENUM_CONSTANT(FLAG_ENABLE_MOTOR);
	BIND_ENUM_CONSTANT(FLAG_MAX);
}

} // namespace godot
