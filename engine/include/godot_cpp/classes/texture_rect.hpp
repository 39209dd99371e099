// Shows a picture in the user interface.
#pragma once

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

// Declares a control that stores a texture, two flips and two separate modes, one for the
// control's size and one for how the picture fills it.
class Texture2D;

class TextureRect : public Control {
	GDCLASS(TextureRect, Control)

public:
	enum ExpandMode {
		EXPAND_KEEP_SIZE = 0,
		EXPAND_IGNORE_SIZE = 1,
		EXPAND_FIT_WIDTH = 2,
		EXPAND_FIT_WIDTH_PROPORTIONAL = 3,
		EXPAND_FIT_HEIGHT = 4,
		EXPAND_FIT_HEIGHT_PROPORTIONAL = 5,
	};
	// Keeping the aspect takes the smaller of the two scales, covering takes the larger. For a 100
	// by 50 picture in a 200 by 200 control these are 2 and 4, giving 200 by 100 or 400 by 200.
	enum StretchMode {
		STRETCH_SCALE = 0,
		STRETCH_TILE = 1,
		STRETCH_KEEP = 2,
		STRETCH_KEEP_CENTERED = 3,
		STRETCH_KEEP_ASPECT = 4,
		STRETCH_KEEP_ASPECT_CENTERED = 5,
		STRETCH_KEEP_ASPECT_COVERED = 6,
	};

	TextureRect();

	ENGINE_RESOURCE(Texture2D, texture)
	ENGINE_VALUE(TextureRect::ExpandMode, expand_mode, EXPAND_KEEP_SIZE)
	ENGINE_VALUE(TextureRect::StretchMode, stretch_mode, STRETCH_SCALE)
	ENGINE_VALUE_AS(bool, flip_h, set_flip_h, is_flipped_h, false)
	ENGINE_VALUE_AS(bool, flip_v, set_flip_v, is_flipped_v, false)

protected:
	static void _bind_methods();
};

} // namespace godot

VARIANT_ENUM_CAST(TextureRect::ExpandMode);
VARIANT_ENUM_CAST(TextureRect::StretchMode);
