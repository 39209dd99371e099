// A button that offers several answers and shows the picked one.
#include <godot_cpp/classes/option_button.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/core/error_macros.hpp>

// Keeps a list of labelled answers and shows the picked one's label as the button's text.
// Positions count from 0, and selected is -1 when nothing is picked. select() sets the selection
// and the text together, and a new label for the picked item is passed on to the text as well.
ENGINE_CLASS(OptionButton)

namespace godot {

void OptionButton::add_item(const String &p_label, int32_t p_id) {
	// The count is read before the item is added, so a negative id becomes the item's own
	// position: the third item gets 2.
	items.push_back({p_label, p_id < 0 ? get_item_count() : p_id});
	// The first item is picked at once, so a filled list starts with an answer.
	if (items.size() == 1) {
		select(0);
	}
}
void OptionButton::set_item_text(int32_t p_idx, const String &p_text) {
	ERR_FAIL_INDEX(p_idx, get_item_count());
	items[p_idx].text = p_text;
	if (p_idx == selected) {
		set_text(p_text);
	}
}
String OptionButton::get_item_text(int32_t p_idx) const {
	ERR_FAIL_INDEX_V(p_idx, get_item_count(), String());
	return items[p_idx].text;
}
int32_t OptionButton::get_item_id(int32_t p_idx) const {
	ERR_FAIL_INDEX_V(p_idx, get_item_count(), 0);
	return items[p_idx].id;
}
// Ids may repeat; the first match wins, and -1 means none.
int32_t OptionButton::get_item_index(int32_t p_id) const {
	for (int32_t i = 0; i < get_item_count(); i++) {
		if (items[i].id == p_id) {
			return i;
		}
	}
	return -1;
}
int32_t OptionButton::get_item_count() const { return (int32_t)items.size(); }
void OptionButton::clear() {
	items.clear();
	select(-1);
}
void OptionButton::select(int32_t p_idx) {
	ERR_FAIL_COND(p_idx < -1 || p_idx >= get_item_count());
	selected = p_idx;
	set_text(p_idx < 0 ? String() : items[p_idx].text);
}
int32_t OptionButton::get_selected_id() const { return selected < 0 ? -1 : items[selected].id; }

void OptionButton::_bind_methods() {
	ClassDB::bind_method(D_METHOD("add_item", "label", "id"), &OptionButton::add_item, DEFVAL(-1));
	BIND_METHOD(set_item_text, "idx", "text");
	BIND_METHOD(get_item_text, "idx");
	BIND_METHOD(get_item_id, "idx");
	BIND_METHOD(get_item_index, "id");
	BIND_METHOD(get_item_count);
	BIND_METHOD(clear);
	BIND_METHOD(get_selected_id);
	BIND_PROPERTY(selected, select, get_selected);
	ADD_SIGNAL(MethodInfo("item_selected", PropertyInfo(Variant::INT, "index")));
	ADD_SIGNAL(MethodInfo("item_focused", PropertyInfo(Variant::INT, "index")));
}

} // namespace godot
