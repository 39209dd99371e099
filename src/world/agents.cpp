// Remembers which agent each body has; see the header.
#include "world/agents.h"

#include <godot_cpp/classes/navigation_agent2d.hpp>
#include <godot_cpp/classes/navigation_agent3d.hpp>
#include <godot_cpp/core/object.hpp>

#include <unordered_map>

using namespace godot;

namespace {

/// What a look through a body's children found. It holds until they change.
struct Found {
	int children = 0;
	uint64_t last_child = 0;
	/// 0 for none.
	uint64_t agent = 0;
};

Node *first_agent_below(const Node *p_body, int p_children) {
	for (int i = 0; i < p_children; i++) {
		Node *child = p_body->get_child(i);
		if (Object::cast_to<NavigationAgent2D>(child) || Object::cast_to<NavigationAgent3D>(child)) {
			return child;
		}
	}
	return nullptr;
}

} // namespace

Node *navigation_agent_of(const Node *p_body) {
	constexpr size_t MOST_KNOWN = 4096;
	static auto *const known = new std::unordered_map<uint64_t, Found>;
	const int children = p_body ? p_body->get_child_count() : 0;
	if (children == 0) {
		return nullptr;
	}
	const uint64_t last_child = p_body->get_child(children - 1)->get_instance_id();
	const auto entry = known->find(p_body->get_instance_id());
	if (entry != known->end() && entry->second.children == children && entry->second.last_child == last_child) {
		const uint64_t id = entry->second.agent;
		Node *agent = id ? Object::cast_to<Node>(ObjectDB::get_instance(id)) : nullptr;
		if (!id || (agent && agent->get_parent() == p_body)) {
			return agent;
		}
	}
	Node *agent = first_agent_below(p_body, children);
	if (known->size() > MOST_KNOWN) {
		known->clear();
	}
	(*known)[p_body->get_instance_id()] = {children, last_child, agent ? agent->get_instance_id() : 0};
	return agent;
}
