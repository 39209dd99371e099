// A list to pick from.
#include <godot_cpp/classes/item_list.hpp>

#include "core/engine_class.hpp"

// Declares the signals of a list; each carries an item's index, and multi_selected adds whether
// that item is now selected.
ENGINE_CLASS(ItemList)

namespace godot {

void ItemList::_bind_methods() {
	ADD_SIGNAL(MethodInfo("item_selected", PropertyInfo(Variant::INT, "index")));
	ADD_SIGNAL(MethodInfo("item_activated", PropertyInfo(Variant::INT, "index")));
	ADD_SIGNAL(
			MethodInfo("multi_selected", PropertyInfo(Variant::INT, "index"), PropertyInfo(Variant::BOOL, "selected")));
}

} // namespace godot
