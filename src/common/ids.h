// Nodes by id, for whoever runs the game's own code in between: that may have freed them.
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/core/object.hpp>

using namespace godot;

/// 0 for none.
inline uint64_t id_of(const Node *p_node) { return p_node ? p_node->get_instance_id() : 0; }
/// Null for one that is gone, or of another class.
template <typename T = Node>
T *node_of(uint64_t p_id) {
	return Object::cast_to<T>(ObjectDB::get_instance(p_id));
}
