// A spot in a level that shows only in the editor.
#pragma once

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class Marker2D : public Node2D {
	GDCLASS(Marker2D, Node2D)

public:
	ENGINE_VALUE(float, gizmo_extents, 10.0f)

protected:
	static void _bind_methods();
};

} // namespace godot
