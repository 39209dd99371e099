// Makes scenes out of nodes that a test puts together.
#pragma once

#include <godot_cpp/classes/packed_scene.hpp>

using namespace godot;

namespace stage {

/// But for those that the engine keeps inside of others, such as scroll bars.
inline void own_all_below(Node *p_node, Node *p_owner) {
	const Array children = p_node->get_children();
	for (int64_t i = 0; i < children.size(); i++) {
		Node *child = Object::cast_to<Node>(children[i]);
		if (!child->get_owner()) {
			child->set_owner(p_owner);
		}
		own_all_below(child, p_owner);
	}
}

/// Takes the node over. What is in an instance of another scene stays that scene's.
inline Ref<PackedScene> packed(Node *p_top) {
	own_all_below(p_top, p_top);
	Ref<PackedScene> scene;
	scene.instantiate();
	scene->pack(p_top);
	memdelete(p_top);
	return scene;
}

} // namespace stage
