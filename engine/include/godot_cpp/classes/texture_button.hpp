// A button that is all picture.
#pragma once

#include <godot_cpp/classes/base_button.hpp>
#include <godot_cpp/classes/texture2d.hpp>

namespace godot {

// Adds four pictures to the base button, for its normal, pressed, hovered and disabled looks, and
// declares no input handling of its own.
class TextureButton : public BaseButton {
	GDCLASS(TextureButton, BaseButton)

public:
	// No default is passed here, so a picture nobody has set is a null Ref.
	ENGINE_VALUE_AS(Ref<Texture2D>, texture_normal, set_texture_normal, get_texture_normal)
	ENGINE_VALUE_AS(Ref<Texture2D>, texture_pressed, set_texture_pressed, get_texture_pressed)
	ENGINE_VALUE_AS(Ref<Texture2D>, texture_hover, set_texture_hover, get_texture_hover)
	ENGINE_VALUE_AS(Ref<Texture2D>, texture_disabled, set_texture_disabled, get_texture_disabled)

protected:
	static void _bind_methods();
};

} // namespace godot
