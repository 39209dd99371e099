// A row or a column.
#pragma once

#include <godot_cpp/classes/container.hpp>

namespace godot {

class BoxContainer : public Container {
	GDCLASS(BoxContainer, Container)

protected:
	static void _bind_methods();
};

} // namespace godot
