// A lamp in the 3D world, which shines all around.
#include <godot_cpp/classes/omni_light3d.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(OmniLight3D)

namespace godot {

void OmniLight3D::_bind_methods() {
	ADD_PROPERTYI(PropertyInfo(Variant::FLOAT, "omni_range", PROPERTY_HINT_RANGE, "0,4096,0.001,or_greater"),
			"set_param", "get_param", PARAM_RANGE);
	ADD_PROPERTYI(PropertyInfo(Variant::FLOAT, "omni_attenuation"), "set_param", "get_param", PARAM_ATTENUATION);
}

} // namespace godot
