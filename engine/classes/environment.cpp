// The air and the light of a 3D world.
#include <godot_cpp/classes/environment.hpp>

#include "core/engine_class.hpp"

// Makes the background, ambient light, fog, glow and colour adjustment settings available as
// properties, along with the enum constants for two of them. No rendering is done here.
ENGINE_CLASS(Environment)

namespace godot {

void Environment::_bind_methods() {
	// The accessors lack the property's full name, so they are spelled out. Enum labels count from
	// 0 and must keep the order of the constants: "Sky" comes third and stands for 2.
	BIND_PROPERTY(background_mode, set_background, get_background, PROPERTY_HINT_ENUM,
			"Clear Color,Custom Color,Sky,Canvas,Keep,Camera Feed");
	BIND_PROPERTY(background_color, set_bg_color, get_bg_color);
	BIND_PROPERTY(background_energy_multiplier, set_bg_energy_multiplier, get_bg_energy_multiplier);
	BIND_PROPERTY(ambient_light_source, set_ambient_source, get_ambient_source, PROPERTY_HINT_ENUM,
			"Background,Disabled,Color,Sky");
	BIND_VALUE(ambient_light_color);
	BIND_VALUE(ambient_light_energy);
	BIND_FLAG(fog_enabled);
	BIND_VALUE(fog_light_color);
	BIND_VALUE(fog_density);
	BIND_VALUE(fog_sky_affect);
	BIND_FLAG(glow_enabled);
	BIND_VALUE(glow_intensity);
	BIND_FLAG(adjustment_enabled);
	BIND_VALUE(adjustment_brightness);
	BIND_VALUE(adjustment_contrast);
	BIND_VALUE(adjustment_saturation);

	BIND_ENUM_CONSTANT(BG_CLEAR_COLOR);
	BIND_ENUM_CONSTANT(BG_COLOR);
	BIND_ENUM_CONSTANT(BG_SKY);
	BIND_ENUM_CONSTANT(BG_CANVAS);
	BIND_ENUM_CONSTANT(BG_KEEP);
	BIND_ENUM_CONSTANT(BG_CAMERA_FEED);
	// A bound for the modes, not a mode itself, so the hint has no label for it.
	BIND_ENUM_CONSTANT(BG_MAX);
	BIND_ENUM_CONSTANT(AMBIENT_SOURCE_BG);
	BIND_ENUM_CONSTANT(AMBIENT_SOURCE_DISABLED);
	BIND_ENUM_CONSTANT(AMBIENT_SOURCE_COLOR);
	BIND_ENUM_CONSTANT(AMBIENT_SOURCE_SKY);
}

} // namespace godot
