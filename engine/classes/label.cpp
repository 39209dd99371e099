// Shows text, all of it or only a first part.
#include <godot_cpp/classes/label.hpp>

#include "core/engine_class.hpp"

// Holds the text and, through shown, how much of it is visible, set as a number of characters or
// as a ratio. Both setters hand shown the current length, and set_text tells it the new one.
ENGINE_CLASS(Label)

namespace godot {

Label::Label() {
	set_mouse_filter(MOUSE_FILTER_IGNORE);
	set_v_size_flags(SIZE_SHRINK_CENTER);
}

// The text has to be stored first, because the count given to shown is taken from it.
void Label::set_text(const String &p_text) {
	text = p_text;
	shown.set_length(get_total_character_count());
}
int32_t Label::get_total_character_count() const { return (int32_t)text.length(); }
void Label::set_visible_characters(int32_t p_amount) { shown.set_letters(p_amount, get_total_character_count()); }
void Label::set_visible_ratio(float p_ratio) { shown.set_share(p_ratio, get_total_character_count()); }

void Label::_bind_methods() {
	BIND_VALUE(text, PROPERTY_HINT_MULTILINE_TEXT);
	BIND_VALUE(horizontal_alignment, PROPERTY_HINT_ENUM, "Left,Center,Right,Fill");
	BIND_VALUE(vertical_alignment, PROPERTY_HINT_ENUM, "Top,Center,Bottom,Fill");
	BIND_FLAG(uppercase);
	BIND_VALUE(visible_characters);
	BIND_VALUE(visible_ratio, PROPERTY_HINT_RANGE, "0,1,0.001");
	BIND_METHOD(get_total_character_count);
}

} // namespace godot
