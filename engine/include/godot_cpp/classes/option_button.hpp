// A button that offers several answers and shows the picked one.
#pragma once

#include <godot_cpp/classes/button.hpp>

#include <vector>

namespace godot {

// Keeps a list of labelled answers and remembers the picked one by its place in the list. Places
// and ids are different numbers: get_item_index() and get_item_id() translate between them.
class OptionButton : public Button {
	GDCLASS(OptionButton, Button)

public:
	void add_item(const String &p_label, int32_t p_id = -1);
	void set_item_text(int32_t p_idx, const String &p_text);
	String get_item_text(int32_t p_idx) const;
	int32_t get_item_id(int32_t p_idx) const;
	int32_t get_item_index(int32_t p_id) const;
	int32_t get_item_count() const;
	void clear();
	void select(int32_t p_idx);
	int32_t get_selected() const { return selected; }
	int32_t get_selected_id() const;

protected:
	static void _bind_methods();

private:
	struct Item {
		String text;
		int32_t id;
	};
	std::vector<Item> items;
	// A place in items, not an id; -1 while nothing is picked.
	int32_t selected = -1;
};

} // namespace godot
