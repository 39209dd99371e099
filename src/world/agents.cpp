// See the header.
#include "world/agents.h"

#include "common/known_node.h"

#include <godot_cpp/classes/navigation_agent2d.hpp>
#include <godot_cpp/classes/navigation_agent3d.hpp>

static Node *first_agent_below(const Node *p_body) {
	const int count = p_body->get_child_count();
	for (int i = 0; i < count; i++) {
		Node *child = p_body->get_child(i);
		if (Object::cast_to<NavigationAgent2D>(child) || Object::cast_to<NavigationAgent3D>(child)) {
			return child;
		}
	}
	return nullptr;
}

Node *navigation_agent_of(const Node *p_body) { return found_once<&first_agent_below>(p_body); }
