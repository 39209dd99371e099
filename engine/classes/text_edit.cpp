// Text of many lines that the player writes. Typing isn't simulated.
#include <godot_cpp/classes/text_edit.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(TextEdit)

namespace godot {

TextEdit::TextEdit() { set_focus_mode(FOCUS_ALL); }

void TextEdit::set_text(const String &p_text) {
	text = p_text;
	emit_signal("text_set");
}

void TextEdit::_bind_methods() {
	BIND_VALUE(text, PROPERTY_HINT_MULTILINE_TEXT);
	BIND_PROPERTY(placeholder_text, set_placeholder, get_placeholder, PROPERTY_HINT_MULTILINE_TEXT);
	BIND_FLAG(editable);
	BIND_METHOD(clear);
	ADD_SIGNAL(MethodInfo("text_set"));
	ADD_SIGNAL(MethodInfo("text_changed"));
}

} // namespace godot
