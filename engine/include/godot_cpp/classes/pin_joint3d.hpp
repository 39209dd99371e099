// Pins two 3D bodies to one spot, about which they turn.
#pragma once

#include <godot_cpp/classes/joint3d.hpp>

namespace godot {

class PinJoint3D : public Joint3D {
	GDCLASS(PinJoint3D, Joint3D)

public:
	enum Param {
		PARAM_BIAS = 0,
		PARAM_DAMPING = 1,
		PARAM_IMPULSE_CLAMP = 2,
	};

	void set_param(PinJoint3D::Param p_param, float p_value);
	float get_param(PinJoint3D::Param p_param) const;

protected:
	static void _bind_methods();

private:
	float params[3] = {0.3f, 1.0f, 0.0f};
};

} // namespace godot

VARIANT_ENUM_CAST(PinJoint3D::Param);
