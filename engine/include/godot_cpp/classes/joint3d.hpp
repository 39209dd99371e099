// What holds two 3D bodies together. It keeps its values, but no physics follows from them.
#pragma once

#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class Joint3D : public Node3D {
	GDCLASS(Joint3D, Node3D)

	ENGINE_VALUE(NodePath, node_a)
	ENGINE_VALUE(NodePath, node_b)
	ENGINE_VALUE(bool, exclude_nodes_from_collision, true)

protected:
	static void _bind_methods();
};

} // namespace godot
