// The base of the lights that shine on 2D pictures.
#include <godot_cpp/classes/light2d.hpp>

#include "core/engine_class.hpp"

// Binds the colour, strength, blending, culling and shadow settings that 2D lights share.
ENGINE_ABSTRACT_CLASS(Light2D)

namespace godot {

void Light2D::_bind_methods() {
	BIND_FLAG(enabled);
	BIND_VALUE(color);
	BIND_VALUE(energy, PROPERTY_HINT_RANGE, "0,16,0.01,or_greater");
	// The editor numbers these names from 0, so their order has to follow the values of the
	// BLEND_MODE constants.
	BIND_VALUE(blend_mode, PROPERTY_HINT_ENUM, "Add,Subtract,Mix");
	BIND_PROPERTY(range_item_cull_mask, set_item_cull_mask, get_item_cull_mask, PROPERTY_HINT_LAYERS_2D_RENDER);
	BIND_FLAG(shadow_enabled);
	BIND_VALUE(shadow_color);
	BIND_ENUM_CONSTANT(BLEND_MODE_ADD);
	BIND_ENUM_CONSTANT(BLEND_MODE_SUB);
	BIND_ENUM_CONSTANT(BLEND_MODE_MIX);
}

} // namespace godot
