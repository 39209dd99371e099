// One line of text that the player types.
#pragma once

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

// Keeps the text, the caret and the length limit, which depend on each other: an edit to the text
// can move the caret and is bound by the limit.
class LineEdit : public Control {
	GDCLASS(LineEdit, Control)

public:
	LineEdit();

	void set_text(const String &p_text);
	String get_text() const { return text; }
	void clear();
	void set_caret_column(int32_t p_position);
	int32_t get_caret_column() const { return caret; }
	void insert_text_at_caret(const String &p_text);
	void delete_char_at_caret();
	void set_max_length(int32_t p_chars);
	int32_t get_max_length() const { return max_length; }

	ENGINE_VALUE_AS(String, placeholder_text, set_placeholder, get_placeholder, "")
	ENGINE_FLAG(editable, true)
	ENGINE_FLAG(secret, false)

	void _gui_input(const Ref<InputEvent> &p_event) override;

protected:
	static void _bind_methods();

private:
	String text;
	// Counted from 0, before the first letter, up to the text's length, after the last.
	int32_t caret = 0;
	// 0 means no limit.
	int32_t max_length = 0;
};

} // namespace godot
