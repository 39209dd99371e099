// A button with words or a picture on it.
#pragma once

#include <godot_cpp/classes/base_button.hpp>
#include <godot_cpp/classes/text_server.hpp>

namespace godot {

class Texture2D;

class Button : public BaseButton {
	GDCLASS(Button, BaseButton)

	ENGINE_VALUE(String, text)
	ENGINE_RESOURCE(Texture2D, button_icon)
	ENGINE_FLAG(flat, false)
	ENGINE_VALUE(TextServer::AutowrapMode, autowrap_mode, TextServer::AUTOWRAP_OFF)

protected:
	static void _bind_methods();
};

} // namespace godot
