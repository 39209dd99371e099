// The base of the lights that shine in the 3D world. Most of their numbers go by a parameter.
#include <godot_cpp/classes/light3d.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/core/error_macros.hpp>

// Stores a light's parameters in one array indexed by Param, behind a checked setter and getter.
// Energy and specular are also bound as properties that go through the same pair; the other
// parameters have no property here.
ENGINE_ABSTRACT_CLASS(Light3D)

namespace godot {

void Light3D::set_param(Light3D::Param p_param, float p_value) {
	ERR_FAIL_INDEX(p_param, PARAM_MAX);
	params[p_param] = p_value;
}
// An index out of range is reported and reads as 0, the same as a parameter that was set to 0.
float Light3D::get_param(Light3D::Param p_param) const {
	ERR_FAIL_INDEX_V(p_param, PARAM_MAX, 0);
	return params[p_param];
}

void Light3D::_bind_methods() {
	BIND_METHOD(set_param, "param", "value");
	BIND_METHOD(get_param, "param");
	BIND_PROPERTY(light_color, set_color, get_color);
	// PARAM_ENERGY is handed to both methods as the parameter, so setting light_energy to 2 runs
	// set_param(PARAM_ENERGY, 2).
	ADD_PROPERTYI(PropertyInfo(Variant::FLOAT, "light_energy", PROPERTY_HINT_RANGE, "0,16,0.001,or_greater"),
			"set_param", "get_param", PARAM_ENERGY);
	ADD_PROPERTYI(PropertyInfo(Variant::FLOAT, "light_specular"), "set_param", "get_param", PARAM_SPECULAR);
	BIND_PROPERTY(shadow_enabled, set_shadow, has_shadow);
	BIND_ENUM_CONSTANT(PARAM_ENERGY);
	BIND_ENUM_CONSTANT(PARAM_INDIRECT_ENERGY);
	BIND_ENUM_CONSTANT(PARAM_VOLUMETRIC_FOG_ENERGY);
	BIND_ENUM_CONSTANT(PARAM_SPECULAR);
	BIND_ENUM_CONSTANT(PARAM_RANGE);
	BIND_ENUM_CONSTANT(PARAM_SIZE);
	BIND_ENUM_CONSTANT(PARAM_ATTENUATION);
	BIND_ENUM_CONSTANT(PARAM_SPOT_ANGLE);
	BIND_ENUM_CONSTANT(PARAM_SPOT_ATTENUATION);
	BIND_ENUM_CONSTANT(PARAM_MAX);
}

} // namespace godot
