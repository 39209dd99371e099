// What holds two 2D bodies together. It keeps its values, but no physics follows from them.
#pragma once

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class Joint2D : public Node2D {
	GDCLASS(Joint2D, Node2D)

	ENGINE_VALUE(NodePath, node_a)
	ENGINE_VALUE(NodePath, node_b)
	ENGINE_VALUE(float, bias, 0.0f)
	ENGINE_VALUE(bool, exclude_nodes_from_collision, true)

protected:
	static void _bind_methods();
};

} // namespace godot
