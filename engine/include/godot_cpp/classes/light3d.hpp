// The base of the lights that shine in the 3D world. Most of their numbers go by a parameter.
#pragma once

#include <godot_cpp/classes/visual_instance3d.hpp>

namespace godot {

class Light3D : public VisualInstance3D {
	GDCLASS(Light3D, VisualInstance3D)

public:
	enum Param {
		PARAM_ENERGY = 0,
		PARAM_INDIRECT_ENERGY = 1,
		PARAM_VOLUMETRIC_FOG_ENERGY = 2,
		PARAM_SPECULAR = 3,
		PARAM_RANGE = 4,
		PARAM_SIZE = 5,
		PARAM_ATTENUATION = 6,
		PARAM_SPOT_ANGLE = 7,
		PARAM_SPOT_ATTENUATION = 8,
		PARAM_MAX = 21,
	};

	void set_param(Light3D::Param p_param, float p_value);
	float get_param(Light3D::Param p_param) const;

	ENGINE_VALUE(Color, color, 1, 1, 1, 1)
	ENGINE_VALUE_AS(bool, shadow, set_shadow, has_shadow, false)

private:
	float params[PARAM_MAX] = {1, 1, 1, 0.5f, 5, 0, 1, 45, 1};

protected:
	static void _bind_methods();
};

} // namespace godot

VARIANT_ENUM_CAST(Light3D::Param);
