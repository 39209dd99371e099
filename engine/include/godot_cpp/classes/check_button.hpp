// A button that stays pressed, drawn as a switch.
#pragma once

#include <godot_cpp/classes/button.hpp>

namespace godot {

class CheckButton : public Button {
	GDCLASS(CheckButton, Button)

public:
	CheckButton();

protected:
	static void _bind_methods();
};

} // namespace godot
