// A torch in the 3D world, which shines ahead.
#include <godot_cpp/classes/spot_light3d.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(SpotLight3D)

namespace godot {

void SpotLight3D::_bind_methods() {
	ADD_PROPERTYI(PropertyInfo(Variant::FLOAT, "spot_range", PROPERTY_HINT_RANGE, "0,4096,0.001,or_greater"),
			"set_param", "get_param", PARAM_RANGE);
	ADD_PROPERTYI(PropertyInfo(Variant::FLOAT, "spot_attenuation"), "set_param", "get_param", PARAM_ATTENUATION);
	ADD_PROPERTYI(PropertyInfo(Variant::FLOAT, "spot_angle"), "set_param", "get_param", PARAM_SPOT_ANGLE);
}

} // namespace godot
