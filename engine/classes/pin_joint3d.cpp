// Pins two 3D bodies to one spot, about which they turn.
#include <godot_cpp/classes/pin_joint3d.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/core/error_macros.hpp>

// Keeps a 3D pin joint's parameters in one array indexed by the enum and shows each as a property
// of its own.
ENGINE_CLASS(PinJoint3D)

namespace godot {

void PinJoint3D::set_param(PinJoint3D::Param p_param, float p_value) {
	// Scripts can pass any number, so only 0 to 2 reach the array.
	ERR_FAIL_INDEX((int)p_param, 3);
	params[p_param] = p_value;
}
float PinJoint3D::get_param(PinJoint3D::Param p_param) const {
	ERR_FAIL_INDEX_V((int)p_param, 3, 0.0f);
	return params[p_param];
}

void PinJoint3D::_bind_methods() {
	BIND_METHOD(set_param, "param", "value");
	BIND_METHOD(get_param, "param");
	// The last argument is passed on as the index: setting "params/bias" calls
	// set_param(PARAM_BIAS, value).
	ADD_PROPERTYI(PropertyInfo(Variant::FLOAT, "params/bias"), "set_param", "get_param", PARAM_BIAS);
	ADD_PROPERTYI(PropertyInfo(Variant::FLOAT, "params/damping"), "set_param", "get_param", PARAM_DAMPING);
	ADD_PROPERTYI(PropertyInfo(Variant::FLOAT, "params/impulse_clamp"), "set_param", "get_param", PARAM_IMPULSE_CLAMP);

	BIND_ENUM_CONSTANT(PARAM_BIAS);
	BIND_ENUM_CONSTANT(PARAM_DAMPING);
	BIND_ENUM_CONSTANT(PARAM_IMPULSE_CLAMP);
}

} // namespace godot
