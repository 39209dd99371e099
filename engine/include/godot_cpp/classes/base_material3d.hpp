// The values that the materials of 3D surfaces share.
#pragma once

#include <godot_cpp/classes/material.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

// Stores how a 3D surface should look, without drawing anything itself. Single values are
// properties of their own, while features, flags and textures lie in three fixed arrays, each
// indexed by its enum. The _MAX entries of those enums give the array sizes, so an enum and its
// array grow together.
class Texture2D;

class BaseMaterial3D : public Material {
	GDCLASS(BaseMaterial3D, Material)

public:
	enum TextureParam {
		TEXTURE_ALBEDO = 0,
		TEXTURE_METALLIC = 1,
		TEXTURE_ROUGHNESS = 2,
		TEXTURE_EMISSION = 3,
		TEXTURE_NORMAL = 4,
		// The size of `textures`, not a slot. Indices run from 0 to 18, though only 0 to 4 have
		// names here.
		TEXTURE_MAX = 19,
	};
	enum Transparency {
		TRANSPARENCY_DISABLED = 0,
		TRANSPARENCY_ALPHA = 1,
		TRANSPARENCY_ALPHA_SCISSOR = 2,
		TRANSPARENCY_ALPHA_HASH = 3,
		TRANSPARENCY_ALPHA_DEPTH_PRE_PASS = 4,
		TRANSPARENCY_MAX = 5,
	};
	enum ShadingMode {
		SHADING_MODE_UNSHADED = 0,
		SHADING_MODE_PER_PIXEL = 1,
		SHADING_MODE_PER_VERTEX = 2,
		SHADING_MODE_MAX = 3,
	};
	enum Feature {
		FEATURE_EMISSION = 0,
		FEATURE_NORMAL_MAPPING = 1,
		// Indices run from 0 to 12, of which two are named.
		FEATURE_MAX = 13,
	};
	enum CullMode {
		CULL_BACK = 0,
		CULL_FRONT = 1,
		CULL_DISABLED = 2,
	};
	enum BillboardMode {
		BILLBOARD_DISABLED = 0,
		BILLBOARD_ENABLED = 1,
		BILLBOARD_FIXED_Y = 2,
		BILLBOARD_PARTICLES = 3,
	};
	enum Flags {
		FLAG_DISABLE_DEPTH_TEST = 0,
		FLAG_ALBEDO_FROM_VERTEX_COLOR = 1,
		FLAG_SRGB_VERTEX_COLOR = 2,
		// Indices run from 0 to 22, of which the first three are named.
		FLAG_MAX = 23,
	};

	void set_feature(BaseMaterial3D::Feature p_feature, bool p_enable);
	bool get_feature(BaseMaterial3D::Feature p_feature) const;
	void set_flag(BaseMaterial3D::Flags p_flag, bool p_enable);
	bool get_flag(BaseMaterial3D::Flags p_flag) const;
	void set_texture(BaseMaterial3D::TextureParam p_param, const Ref<Texture2D> &p_texture);
	Ref<Texture2D> get_texture(BaseMaterial3D::TextureParam p_param) const;

	// Together the defaults make a white, opaque, fully rough surface without metal or glow. What
	// follows a property's name builds its first value, as 1, 1, 1, 1 does for a Color.
	ENGINE_VALUE(BaseMaterial3D::Transparency, transparency, TRANSPARENCY_DISABLED)
	ENGINE_VALUE(BaseMaterial3D::CullMode, cull_mode, CULL_BACK)
	ENGINE_VALUE(BaseMaterial3D::ShadingMode, shading_mode, SHADING_MODE_PER_PIXEL)
	ENGINE_VALUE(Color, albedo, 1, 1, 1, 1)
	ENGINE_VALUE(float, metallic, 0.0f)
	ENGINE_VALUE(float, roughness, 1.0f)
	ENGINE_VALUE(Color, emission, 0, 0, 0, 1)
	ENGINE_VALUE(float, emission_energy_multiplier, 1.0f)
	ENGINE_VALUE(Vector3, uv1_scale, 1, 1, 1)
	ENGINE_VALUE(Vector3, uv1_offset)

protected:
	static void _bind_methods();

private:
	// Indexed by Feature, so a number outside 0 to FEATURE_MAX - 1 must not reach it. The braces
	// start every feature as off; without them the values would be undefined.
	bool features[FEATURE_MAX] = {};
	bool flags[FLAG_MAX] = {};
	// Held as RefCounted because Texture2D is only declared here, and a Ref needs the complete
	// type to let go of its object. get_texture therefore has to cast back.
	Ref<RefCounted> textures[TEXTURE_MAX];
};

} // namespace godot

VARIANT_ENUM_CAST(BaseMaterial3D::TextureParam);
VARIANT_ENUM_CAST(BaseMaterial3D::Transparency);
VARIANT_ENUM_CAST(BaseMaterial3D::ShadingMode);
VARIANT_ENUM_CAST(BaseMaterial3D::Feature);
VARIANT_ENUM_CAST(BaseMaterial3D::CullMode);
VARIANT_ENUM_CAST(BaseMaterial3D::BillboardMode);
VARIANT_ENUM_CAST(BaseMaterial3D::Flags);
