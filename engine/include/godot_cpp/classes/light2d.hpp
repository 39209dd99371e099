// The base of the lights that shine on 2D pictures.
#pragma once

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

// Holds a light's settings as stored values. By default a light is enabled, adds white at energy 1
// and has its shadow off.
class Light2D : public Node2D {
	GDCLASS(Light2D, Node2D)

public:
	enum BlendMode {
		BLEND_MODE_ADD = 0,
		BLEND_MODE_SUB = 1,
		BLEND_MODE_MIX = 2,
	};

	ENGINE_FLAG(enabled, true)
	ENGINE_VALUE(Color, color, 1, 1, 1, 1)
	ENGINE_VALUE(float, energy, 1.0f)
	ENGINE_VALUE(Light2D::BlendMode, blend_mode, BLEND_MODE_ADD)
	ENGINE_VALUE_AS(int32_t, item_cull_mask, set_item_cull_mask, get_item_cull_mask, 1)
	ENGINE_FLAG(shadow_enabled, false)
	ENGINE_VALUE(Color, shadow_color, 0, 0, 0, 0)

protected:
	static void _bind_methods();
};

} // namespace godot

// Has to follow the class, since a nested enum cannot be named from outside before its class is
// defined.
VARIANT_ENUM_CAST(Light2D::BlendMode);
