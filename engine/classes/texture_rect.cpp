// Shows a picture in the user interface.
#include <godot_cpp/classes/texture_rect.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/texture2d.hpp>

// Holds one Texture2D together with the modes and flips for showing it, and publishes them to
// scripts and the editor.
ENGINE_CLASS(TextureRect)

namespace godot {

// A Control stops mouse events by default. With PASS, an event that the picture leaves unhandled
// goes on to its parent, so a picture inside a button doesn't block the button.
TextureRect::TextureRect() { set_mouse_filter(MOUSE_FILTER_PASS); }

ENGINE_RESOURCE_ACCESS(TextureRect, Texture2D, texture)

void TextureRect::_bind_methods() {
	BIND_VALUE(texture, PROPERTY_HINT_RESOURCE_TYPE, "Texture2D");
	// The editor numbers these names from 0 in the order listed, so they have to stand in the
	// order of the EXPAND constants. The same goes for stretch_mode and the STRETCH constants.
	BIND_VALUE(expand_mode, PROPERTY_HINT_ENUM,
			"Keep Size,Ignore Size,Fit Width,Fit Width Proportional,Fit Height,Fit Height Proportional");
	BIND_VALUE(stretch_mode, PROPERTY_HINT_ENUM,
			"Scale,Tile,Keep,Keep Centered,Keep Aspect,Keep Aspect Centered,Keep Aspect Covered");
	BIND_PROPERTY(flip_h, set_flip_h, is_flipped_h);
	BIND_PROPERTY(flip_v, set_flip_v, is_flipped_v);
	BIND_ENUM_CONSTANT(EXPAND_KEEP_SIZE);
	BIND_ENUM_CONSTANT(EXPAND_IGNORE_SIZE);
	BIND_ENUM_CONSTANT(EXPAND_FIT_WIDTH);
	BIND_ENUM_CONSTANT(EXPAND_FIT_WIDTH_PROPORTIONAL);
	BIND_ENUM_CONSTANT(EXPAND_FIT_HEIGHT);
	BIND_ENUM_CONSTANT(EXPAND_FIT_HEIGHT_PROPORTIONAL);
	BIND_ENUM_CONSTANT(STRETCH_SCALE);
	BIND_ENUM_CONSTANT(STRETCH_TILE);
	BIND_ENUM_CONSTANT(STRETCH_KEEP);
	BIND_ENUM_CONSTANT(STRETCH_KEEP_CENTERED);
	BIND_ENUM_CONSTANT(STRETCH_KEEP_ASPECT);
	BIND_ENUM_CONSTANT(STRETCH_KEEP_ASPECT_CENTERED);
	BIND_ENUM_CONSTANT(STRETCH_KEEP_ASPECT_COVERED);
}

} // namespace godot
