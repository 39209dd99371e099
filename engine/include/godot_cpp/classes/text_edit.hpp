// Text of many lines that the player writes.
#pragma once

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class TextEdit : public Control {
	GDCLASS(TextEdit, Control)

public:
	TextEdit();

	void set_text(const String &p_text);
	String get_text() const { return text; }
	void clear() { set_text(String()); }
	ENGINE_VALUE_AS(String, placeholder_text, set_placeholder, get_placeholder, "")
	ENGINE_FLAG(editable, true)

protected:
	static void _bind_methods();

private:
	String text;
};

} // namespace godot
