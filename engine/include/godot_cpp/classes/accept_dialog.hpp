// A window with words and a button to go on.
#pragma once

#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class AcceptDialog : public Window {
	GDCLASS(AcceptDialog, Window)

public:
	AcceptDialog();

	ENGINE_VALUE_AS(String, dialog_text, set_text, get_text)

protected:
	static void _bind_methods();
};

} // namespace godot
