// A button that stays pressed, drawn as a box with a tick.
#pragma once

#include <godot_cpp/classes/button.hpp>

namespace godot {

class CheckBox : public Button {
	GDCLASS(CheckBox, Button)

public:
	CheckBox();

protected:
	static void _bind_methods();
};

} // namespace godot
