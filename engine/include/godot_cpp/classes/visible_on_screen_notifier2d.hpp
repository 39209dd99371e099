// Tells when a part of the 2D world comes onto the screen.
#pragma once

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class VisibleOnScreenNotifier2D : public Node2D {
	GDCLASS(VisibleOnScreenNotifier2D, Node2D)

	ENGINE_VALUE(Rect2, rect, -10, -10, 20, 20)

protected:
	static void _bind_methods();
};

} // namespace godot
