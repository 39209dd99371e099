// A filled shape with corners.
#pragma once

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class Polygon2D : public Node2D {
	GDCLASS(Polygon2D, Node2D)

	ENGINE_VALUE(PackedVector2Array, polygon)
	ENGINE_VALUE(Color, color, 1, 1, 1, 1)
	ENGINE_VALUE(Vector2, offset)

protected:
	static void _bind_methods();
};

} // namespace godot
