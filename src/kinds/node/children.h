// The children of a node as a designer counts them.
#pragma once

#include "sc_machine_base.h"

using namespace godot;

/// In the order of the Scene dock, without machines, and without what is removed at the end of this frame.
inline Array children_without_machines(const Node *p_node) {
	Array children;
	for (int i = 0; i < p_node->get_child_count(); i++) {
		Node *child = p_node->get_child(i);
		if (!Object::cast_to<SCMachineBase>(child) && !child->is_queued_for_deletion()) {
			children.push_back(child);
		}
	}
	return children;
}
