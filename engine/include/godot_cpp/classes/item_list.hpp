// A list to pick from.
#pragma once

#include <godot_cpp/classes/control.hpp>

namespace godot {

class ItemList : public Control {
	GDCLASS(ItemList, Control)

protected:
	static void _bind_methods();
};

} // namespace godot
