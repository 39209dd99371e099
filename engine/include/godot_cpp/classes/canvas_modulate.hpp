// Tints everything on its canvas.
#pragma once

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class CanvasModulate : public Node2D {
	GDCLASS(CanvasModulate, Node2D)

public:
	ENGINE_VALUE(Color, color, 1, 1, 1, 1)

protected:
	static void _bind_methods();
};

} // namespace godot
