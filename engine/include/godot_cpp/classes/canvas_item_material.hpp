// How a 2D picture mixes with what lies behind it, and with light.
#pragma once

#include <godot_cpp/classes/material.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class CanvasItemMaterial : public Material {
	GDCLASS(CanvasItemMaterial, Material)

public:
	enum BlendMode {
		BLEND_MODE_MIX = 0,
		BLEND_MODE_ADD = 1,
		BLEND_MODE_SUB = 2,
		BLEND_MODE_MUL = 3,
		BLEND_MODE_PREMULT_ALPHA = 4,
	};
	enum LightMode {
		LIGHT_MODE_NORMAL = 0,
		LIGHT_MODE_UNSHADED = 1,
		LIGHT_MODE_LIGHT_ONLY = 2,
	};

	ENGINE_VALUE(CanvasItemMaterial::BlendMode, blend_mode, BLEND_MODE_MIX)
	ENGINE_VALUE(CanvasItemMaterial::LightMode, light_mode, LIGHT_MODE_NORMAL)

protected:
	static void _bind_methods();
};

} // namespace godot

VARIANT_ENUM_CAST(CanvasItemMaterial::BlendMode);
VARIANT_ENUM_CAST(CanvasItemMaterial::LightMode);
