// A button with words or a picture on it.
#include <godot_cpp/classes/button.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/texture2d.hpp>

ENGINE_CLASS(Button)

namespace godot {

ENGINE_RESOURCE_ACCESS(Button, Texture2D, button_icon)

void Button::_bind_methods() {
	BIND_VALUE(text, PROPERTY_HINT_MULTILINE_TEXT);
	BIND_PROPERTY(icon, set_button_icon, get_button_icon);
	BIND_FLAG(flat);
	BIND_VALUE(autowrap_mode, PROPERTY_HINT_ENUM, "Off,Arbitrary,Word,Word (Smart)");
}

} // namespace godot
