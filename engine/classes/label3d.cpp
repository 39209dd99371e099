// Shows text in the 3D world.
#include <godot_cpp/classes/label3d.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/core/error_macros.hpp>

// Binds the settings of text in the 3D world. The drawing switches sit in one array indexed by
// DrawFlags, and scripts reach them through set_draw_flag and get_draw_flag or as four named
// properties that use the same pair.
ENGINE_CLASS(Label3D)

namespace godot {

// FLAG_MAX is the bound, not a switch; it and other values outside the range are refused with an
// error.
void Label3D::set_draw_flag(Label3D::DrawFlags p_flag, bool p_enabled) {
	ERR_FAIL_INDEX((int)p_flag, (int)FLAG_MAX);
	flags[p_flag] = p_enabled;
}
bool Label3D::get_draw_flag(Label3D::DrawFlags p_flag) const {
	ERR_FAIL_INDEX_V((int)p_flag, (int)FLAG_MAX, false);
	return flags[p_flag];
}

void Label3D::_bind_methods() {
	BIND_METHOD(set_draw_flag, "flag", "enabled");
	BIND_METHOD(get_draw_flag, "flag");
	BIND_VALUE(pixel_size);
	BIND_PROPERTY(
			billboard, set_billboard_mode, get_billboard_mode, PROPERTY_HINT_ENUM, "Disabled,Enabled,Y-Billboard");
	// The last argument is passed to the setter and getter as the flag, so setting shaded to true
	// runs set_draw_flag(FLAG_SHADED, true).
	ADD_PROPERTYI(PropertyInfo(Variant::BOOL, "shaded"), "set_draw_flag", "get_draw_flag", FLAG_SHADED);
	ADD_PROPERTYI(PropertyInfo(Variant::BOOL, "double_sided"), "set_draw_flag", "get_draw_flag", FLAG_DOUBLE_SIDED);
	ADD_PROPERTYI(
			PropertyInfo(Variant::BOOL, "no_depth_test"), "set_draw_flag", "get_draw_flag", FLAG_DISABLE_DEPTH_TEST);
	ADD_PROPERTYI(PropertyInfo(Variant::BOOL, "fixed_size"), "set_draw_flag", "get_draw_flag", FLAG_FIXED_SIZE);
	BIND_VALUE(modulate);
	BIND_VALUE(outline_modulate);
	BIND_VALUE(text, PROPERTY_HINT_MULTILINE_TEXT);
	BIND_VALUE(font_size);
	BIND_ENUM_CONSTANT(FLAG_SHADED);
	BIND_ENUM_CONSTANT(FLAG_DOUBLE_SIDED);
	BIND_ENUM_CONSTANT(FLAG_DISABLE_DEPTH_TEST);
	BIND_ENUM_CONSTANT(FLAG_FIXED_SIZE);
	BIND_ENUM_CONSTANT(FLAG_MAX);
}

} // namespace godot
