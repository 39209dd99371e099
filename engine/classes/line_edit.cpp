// One line of text that the player types. Only typing tells of changes; setting the text doesn't.
#include <godot_cpp/classes/line_edit.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/input_event_key.hpp>

#include <algorithm>

// Takes key presses, edits the text at the caret and signals what happened. Typing comes in
// through _gui_input, which uses the same insert and delete methods that scripts can call, but
// only it emits text_changed. The setters and edits keep the text within max_length, where 0 means
// no limit, and the caret between 0 and the text's length.
ENGINE_CLASS(LineEdit)

namespace godot {

LineEdit::LineEdit() { set_focus_mode(FOCUS_ALL); }

void LineEdit::set_text(const String &p_text) {
	text = max_length > 0 ? p_text.left(max_length) : p_text;
	caret = std::min(caret, (int32_t)text.length());
}
void LineEdit::clear() { set_text(String()); }
void LineEdit::set_caret_column(int32_t p_position) { caret = std::clamp(p_position, 0, (int32_t)text.length()); }
// Setting the text again cuts it to the new limit and pulls the caret back.
void LineEdit::set_max_length(int32_t p_chars) {
	max_length = std::max(p_chars, 0);
	set_text(text);
}

void LineEdit::insert_text_at_caret(const String &p_text) {
	// With max_length 5, text abcd and the caret at 4, inserting xyz finds room for 1: the text
	// becomes abcdx, the caret 5, and yz is sent as rejected.
	const int64_t room = max_length > 0 ? max_length - text.length() : p_text.length();
	const String fitting = p_text.left(std::min(room, p_text.length()));
	text = text.left(caret) + fitting + text.substr(caret);
	caret += (int32_t)fitting.length();
	if (fitting.length() < p_text.length()) {
		emit_signal("text_change_rejected", p_text.substr(fitting.length()));
	}
}
void LineEdit::delete_char_at_caret() {
	if (caret > 0) {
		text = text.left(caret - 1) + text.substr(caret);
		caret--;
	}
}

void LineEdit::_gui_input(const Ref<InputEvent> &p_event) {
	const Ref<InputEventKey> key = p_event;
	if (key.is_null() || !key->is_pressed() || !editable) {
		return;
	}
	const Key code = key->get_keycode();
	if (code == KEY_ENTER || code == KEY_KP_ENTER) {
		accept_event();
		emit_signal("text_submitted", text);
		return;
	}
	const String before = text;
	const int32_t letter = (int32_t)key->get_unicode();
	if (code == KEY_BACKSPACE) {
		delete_char_at_caret();
	} else if (letter >= 32) {
		insert_text_at_caret(String::chr(letter));
	} else {
		return;
	}
	accept_event();
	// Backspace at the start, or a letter refused by the limit, uses up the event but changes
	// nothing, so text_changed stays silent.
	if (text != before) {
		emit_signal("text_changed", text);
	}
}

void LineEdit::_bind_methods() {
	BIND_VALUE(text);
	BIND_PROPERTY(placeholder_text, set_placeholder, get_placeholder);
	BIND_VALUE(max_length);
	BIND_FLAG(editable);
	BIND_FLAG(secret);
	BIND_VALUE(caret_column, PROPERTY_HINT_RANGE, "0,1000,1,or_greater");
	BIND_METHOD(clear);
	BIND_METHOD(insert_text_at_caret, "text");
	BIND_METHOD(delete_char_at_caret);
	ADD_SIGNAL(MethodInfo("text_changed", PropertyInfo(Variant::STRING, "new_text")));
	ADD_SIGNAL(MethodInfo("text_change_rejected", PropertyInfo(Variant::STRING, "rejected_substring")));
	ADD_SIGNAL(MethodInfo("text_submitted", PropertyInfo(Variant::STRING, "new_text")));
}

} // namespace godot
