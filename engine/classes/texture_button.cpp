// A button that is all picture.
#include <godot_cpp/classes/texture_button.hpp>

#include "core/engine_class.hpp"

// Offers scripts and the editor four picture slots, one for each state of the button; the editor
// fills them with Texture2D resources or classes derived from it.
ENGINE_CLASS(TextureButton)

namespace godot {

void TextureButton::_bind_methods() {
	BIND_VALUE(texture_normal, PROPERTY_HINT_RESOURCE_TYPE, "Texture2D");
	BIND_VALUE(texture_pressed, PROPERTY_HINT_RESOURCE_TYPE, "Texture2D");
	BIND_VALUE(texture_hover, PROPERTY_HINT_RESOURCE_TYPE, "Texture2D");
	BIND_VALUE(texture_disabled, PROPERTY_HINT_RESOURCE_TYPE, "Texture2D");
}

} // namespace godot
