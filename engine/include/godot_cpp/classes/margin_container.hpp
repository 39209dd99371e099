// Keeps room around its children.
#pragma once

#include <godot_cpp/classes/container.hpp>

namespace godot {

class MarginContainer : public Container {
	GDCLASS(MarginContainer, Container)

protected:
	static void _bind_methods();
};

} // namespace godot
