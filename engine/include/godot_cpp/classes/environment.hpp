// The air and the light of a 3D world: background, fog, glow and colour adjustments.
#pragma once

#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

// Stores the settings for background, ambient light, fog, glow and colour adjustment, each
// declared by one macro line with its type, name and starting value. Fog, glow and adjustment have
// a switch that starts off, while their figures already hold defaults.
class Environment : public Resource {
	GDCLASS(Environment, Resource)

public:
	// BG_MAX is the count, not a background: the real ones run from 0 to 5. Add a new one before
	// it, so that it moves up to 7.
	enum BGMode {
		BG_CLEAR_COLOR = 0,
		BG_COLOR = 1,
		BG_SKY = 2,
		BG_CANVAS = 3,
		BG_KEEP = 4,
		BG_CAMERA_FEED = 5,
		BG_MAX = 6,
	};
	enum AmbientSource {
		AMBIENT_SOURCE_BG = 0,
		AMBIENT_SOURCE_DISABLED = 1,
		AMBIENT_SOURCE_COLOR = 2,
		AMBIENT_SOURCE_SKY = 3,
	};

	// A Color's starting value is given as separate arguments after the name.
	ENGINE_VALUE(Environment::BGMode, background, BG_CLEAR_COLOR)
	ENGINE_VALUE(Color, bg_color, 0, 0, 0, 1)
	ENGINE_VALUE(float, bg_energy_multiplier, 1.0f)
	ENGINE_VALUE(Environment::AmbientSource, ambient_source, AMBIENT_SOURCE_BG)
	ENGINE_VALUE(Color, ambient_light_color, 0, 0, 0, 1)
	ENGINE_VALUE(float, ambient_light_energy, 1.0f)
	ENGINE_FLAG(fog_enabled, false)
	ENGINE_VALUE(Color, fog_light_color, 0.518f, 0.553f, 0.608f, 1)
	ENGINE_VALUE(float, fog_density, 0.01f)
	ENGINE_VALUE(float, fog_sky_affect, 1.0f)
	ENGINE_FLAG(glow_enabled, false)
	ENGINE_VALUE(float, glow_intensity, 0.8f)
	ENGINE_FLAG(adjustment_enabled, false)
	ENGINE_VALUE(float, adjustment_brightness, 1.0f)
	ENGINE_VALUE(float, adjustment_contrast, 1.0f)
	ENGINE_VALUE(float, adjustment_saturation, 1.0f)

protected:
	static void _bind_methods();
};

} // namespace godot

VARIANT_ENUM_CAST(Environment::BGMode);
VARIANT_ENUM_CAST(Environment::AmbientSource);
