// Text, of which only a first part may be visible: counted in letters or as a share, each following the other.
#include <godot_cpp/classes/label.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(Label)

namespace godot {

Label::Label() {
	set_mouse_filter(MOUSE_FILTER_IGNORE);
	set_v_size_flags(SIZE_SHRINK_CENTER);
}

void Label::set_text(const String &p_text) {
	text = p_text;
	if (visible_ratio < 1.0f) {
		visible_characters = (int32_t)(get_total_character_count() * visible_ratio);
	}
}
int32_t Label::get_total_character_count() const { return (int32_t)text.length(); }

void Label::set_visible_characters(int32_t p_amount) {
	visible_characters = p_amount;
	const int32_t total = get_total_character_count();
	visible_ratio = p_amount < 0 || p_amount >= total ? 1.0f : (float)p_amount / (float)total;
}
void Label::set_visible_ratio(float p_ratio) {
	if (p_ratio >= 1.0f) {
		visible_characters = -1;
		visible_ratio = 1.0f;
		return;
	}
	visible_ratio = p_ratio < 0.0f ? 0.0f : p_ratio;
	visible_characters = (int32_t)(get_total_character_count() * visible_ratio);
}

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
