// The values that the materials of 3D surfaces share.
#include <godot_cpp/classes/base_material3d.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/texture2d.hpp>
#include <godot_cpp/core/error_macros.hpp>

// Keeps the switches and textures of a material in arrays that are indexed by enum values. One
// pair of methods therefore serves many properties: _bind_methods registers each property with its
// index, and the setter or getter gets that index as its first argument. Scripts may pass any
// number as an index, so each access checks the range first.
ENGINE_ABSTRACT_CLASS(BaseMaterial3D)

namespace godot {

void BaseMaterial3D::set_feature(BaseMaterial3D::Feature p_feature, bool p_enable) {
	// Takes 0 up to FEATURE_MAX - 1. Anything else is reported and leaves the array as it was.
	ERR_FAIL_INDEX((int)p_feature, FEATURE_MAX);
	features[p_feature] = p_enable;
	// Tells listeners such as an inspector to read the property list again. Flags and textures
	// don't do this.
	notify_property_list_changed();
}
bool BaseMaterial3D::get_feature(BaseMaterial3D::Feature p_feature) const {
	ERR_FAIL_INDEX_V((int)p_feature, FEATURE_MAX, false);
	return features[p_feature];
}
void BaseMaterial3D::set_flag(BaseMaterial3D::Flags p_flag, bool p_enable) {
	ERR_FAIL_INDEX((int)p_flag, FLAG_MAX);
	flags[p_flag] = p_enable;
}
bool BaseMaterial3D::get_flag(BaseMaterial3D::Flags p_flag) const {
	ERR_FAIL_INDEX_V((int)p_flag, FLAG_MAX, false);
	return flags[p_flag];
}
void BaseMaterial3D::set_texture(BaseMaterial3D::TextureParam p_param, const Ref<Texture2D> &p_texture) {
	ERR_FAIL_INDEX((int)p_param, TEXTURE_MAX);
	textures[p_param] = p_texture;
}
Ref<Texture2D> BaseMaterial3D::get_texture(BaseMaterial3D::TextureParam p_param) const {
	// A bad index gives an empty reference, the same as a slot without a texture, but with an
	// error.
	ERR_FAIL_INDEX_V((int)p_param, TEXTURE_MAX, Ref<Texture2D>());
	return textures[p_param];
}

void BaseMaterial3D::_bind_methods() {
	// These methods are bound ahead of the properties that refer to them by name.
	BIND_METHOD(set_feature, "feature", "enable");
	BIND_METHOD(get_feature, "feature");
	BIND_METHOD(set_flag, "flag", "enable");
	BIND_METHOD(get_flag, "flag");
	BIND_METHOD(set_texture, "param", "texture");
	BIND_METHOD(get_texture, "param");

	// Setting albedo_texture ends up as set_texture(TEXTURE_ALBEDO, value). The two helpers below
	// work the same way for flags and features.
	const auto texture = [](const char *p_name, TextureParam p_param) {
		ADD_PROPERTYI(PropertyInfo(Variant::OBJECT, p_name, PROPERTY_HINT_RESOURCE_TYPE, "Texture2D"), "set_texture",
				"get_texture", p_param);
	};
	const auto flag = [](const char *p_name, Flags p_flag) {
		ADD_PROPERTYI(PropertyInfo(Variant::BOOL, p_name), "set_flag", "get_flag", p_flag);
	};
	const auto feature = [](const char *p_name, Feature p_feature) {
		ADD_PROPERTYI(PropertyInfo(Variant::BOOL, p_name), "set_feature", "get_feature", p_feature);
	};
	// The names in an enum hint count from zero, so their order has to follow the enum values.
	BIND_VALUE(transparency, PROPERTY_HINT_ENUM, "Disabled,Alpha,Alpha Scissor,Alpha Hash,Depth Pre-Pass");
	BIND_VALUE(cull_mode, PROPERTY_HINT_ENUM, "Back,Front,Disabled");
	flag("no_depth_test", FLAG_DISABLE_DEPTH_TEST);
	BIND_VALUE(shading_mode, PROPERTY_HINT_ENUM, "Unshaded,Per-Pixel,Per-Vertex");
	flag("vertex_color_use_as_albedo", FLAG_ALBEDO_FROM_VERTEX_COLOR);
	flag("vertex_color_is_srgb", FLAG_SRGB_VERTEX_COLOR);
	// Named in full because the methods are called set_albedo and get_albedo, without the "_color"
	// of the property.
	BIND_PROPERTY(albedo_color, set_albedo, get_albedo);
	texture("albedo_texture", TEXTURE_ALBEDO);
	BIND_VALUE(metallic);
	BIND_VALUE(roughness);
	feature("emission_enabled", FEATURE_EMISSION);
	BIND_VALUE(emission);
	BIND_VALUE(emission_energy_multiplier);
	texture("emission_texture", TEXTURE_EMISSION);
	feature("normal_enabled", FEATURE_NORMAL_MAPPING);
	texture("normal_texture", TEXTURE_NORMAL);
	BIND_VALUE(uv1_scale);
	BIND_VALUE(uv1_offset);

	// TEXTURE_METALLIC and TEXTURE_ROUGHNESS have no property above, but scripts can pass them to
	// set_texture.
	BIND_ENUM_CONSTANT(TEXTURE_ALBEDO);
	BIND_ENUM_CONSTANT(TEXTURE_METALLIC);
	BIND_ENUM_CONSTANT(TEXTURE_ROUGHNESS);
	BIND_ENUM_CONSTANT(TEXTURE_EMISSION);
	BIND_ENUM_CONSTANT(TEXTURE_NORMAL);
	BIND_ENUM_CONSTANT(TRANSPARENCY_DISABLED);
	BIND_ENUM_CONSTANT(TRANSPARENCY_ALPHA);
	BIND_ENUM_CONSTANT(TRANSPARENCY_ALPHA_SCISSOR);
	BIND_ENUM_CONSTANT(TRANSPARENCY_ALPHA_HASH);
	BIND_ENUM_CONSTANT(TRANSPARENCY_ALPHA_DEPTH_PRE_PASS);
	BIND_ENUM_CONSTANT(SHADING_MODE_UNSHADED);
	BIND_ENUM_CONSTANT(SHADING_MODE_PER_PIXEL);
	BIND_ENUM_CONSTANT(SHADING_MODE_PER_VERTEX);
	BIND_ENUM_CONSTANT(FEATURE_EMISSION);
	BIND_ENUM_CONSTANT(FEATURE_NORMAL_MAPPING);
	BIND_ENUM_CONSTANT(CULL_BACK);
	BIND_ENUM_CONSTANT(CULL_FRONT);
	BIND_ENUM_CONSTANT(CULL_DISABLED);
	BIND_ENUM_CONSTANT(BILLBOARD_DISABLED);
	BIND_ENUM_CONSTANT(BILLBOARD_ENABLED);
	BIND_ENUM_CONSTANT(BILLBOARD_FIXED_Y);
	BIND_ENUM_CONSTANT(BILLBOARD_PARTICLES);
	BIND_ENUM_CONSTANT(FLAG_DISABLE_DEPTH_TEST);
	BIND_ENUM_CONSTANT(FLAG_ALBEDO_FROM_VERTEX_COLOR);
	BIND_ENUM_CONSTANT(FLAG_SRGB_VERTEX_COLOR);
}

} // namespace godot
