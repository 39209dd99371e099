// The base of 3D nodes that are drawn with a material and throw a shadow.
#pragma once

#include <godot_cpp/classes/visual_instance3d.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class Material;

class GeometryInstance3D : public VisualInstance3D {
	GDCLASS(GeometryInstance3D, VisualInstance3D)

public:
	enum ShadowCastingSetting {
		SHADOW_CASTING_SETTING_OFF = 0,
		SHADOW_CASTING_SETTING_ON = 1,
		SHADOW_CASTING_SETTING_DOUBLE_SIDED = 2,
		SHADOW_CASTING_SETTING_SHADOWS_ONLY = 3,
	};

	ENGINE_RESOURCE(Material, material_override)
	ENGINE_RESOURCE(Material, material_overlay)
	ENGINE_VALUE(float, transparency, 0.0f)
	ENGINE_VALUE_AS(GeometryInstance3D::ShadowCastingSetting, cast_shadow, set_cast_shadows_setting,
			get_cast_shadows_setting, SHADOW_CASTING_SETTING_ON)

protected:
	static void _bind_methods();
};

} // namespace godot

VARIANT_ENUM_CAST(GeometryInstance3D::ShadowCastingSetting);
