// Nodes that are moved in the tree without stopping the machines that act on them, and bodies that avoid each other.
#include "sc_machine.h"

#include "engine_bridge.h"
#include "sc_names.h"

#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/core/object.hpp>

using namespace godot;

bool SCMachine::is_moved_with(Node *p_node) const {
	Node *node = get_target();
	return node && (node == p_node || p_node->is_ancestor_of(node));
}

void SCMachine::move_node(Node *p_node, Node *p_parent, bool p_keep_global_transform) {
	ERR_FAIL_NULL(p_node);
	ERR_FAIL_NULL(p_parent);
	Array below = p_node->find_children("*", "", true, false);
	below.push_front(p_node);
	std::vector<uint64_t> moved;
	for (const Variant &entry : below) {
		SCMachine *machine = Object::cast_to<SCMachine>(entry.get_validated_object());
		if (machine && machine->is_running() && machine->is_moved_with(p_node)) {
			machine->moving = true;
			moved.push_back(machine->get_instance_id());
		}
	}
	p_node->reparent(p_parent, p_keep_global_transform);
	for (uint64_t id : moved) {
		if (SCMachine *machine = Object::cast_to<SCMachine>(ObjectDB::get_instance(id))) {
			machine->moving = false;
		}
	}
}

/// Tells a navigation agent how its body wants to move; the agent answers with a velocity that keeps clear of others.
void SCMachine::_ask_the_agent(Node *p_agent, Node *p_body) {
	ERR_FAIL_NULL(p_agent);
	ERR_FAIL_NULL(p_body);
	const Callable answer = Callable(this, SC_NAME("_on_velocity_computed")).bind(p_body, p_agent);
	if (!p_agent->is_connected(SC_NAME("velocity_computed"), answer)) {
		p_agent->connect(SC_NAME("velocity_computed"), answer);
	}
	const Variant wanted = p_body->get(SC_NAME("velocity"));
	wanted_velocities[p_agent->get_instance_id()] = wanted;
	p_agent->set(SC_NAME("velocity"), wanted);
}

/// An agent that would stop the body dead is not obeyed: the body goes where it wanted to.
static Vector2 unless_stopped(const Vector2 &p_safe, const Vector2 &p_wanted) {
	constexpr float STILL = 0.01f;
	return p_safe.length() < STILL && p_wanted.length() > STILL ? p_wanted : p_safe;
}

void SCMachine::_on_velocity_computed(const Variant &p_safe, Node *p_body, Node *p_agent) {
	if (!p_body) {
		return;
	}
	const auto asked = wanted_velocities.find(p_agent ? p_agent->get_instance_id() : 0);
	const Variant wanted = asked == wanted_velocities.end() ? Variant() : asked->second;
	Variant velocity;
	if (p_safe.get_type() == Variant::VECTOR3) {
		const Vector3 safe = p_safe;
		const Vector3 own = wanted.get_type() == Variant::VECTOR3 ? wanted.operator Vector3() : Vector3();
		const Vector2 along = unless_stopped(Vector2(safe.x, safe.z), Vector2(own.x, own.z));
		// Falling and jumping stay the body's own business.
		velocity = Vector3(along.x, own.y, along.y);
	} else {
		const Vector2 own = wanted.get_type() == Variant::VECTOR2 ? wanted.operator Vector2() : Vector2();
		velocity = unless_stopped(p_safe, own);
	}
	p_body->set(SC_NAME("velocity"), velocity);
	p_body->call(SC_NAME("move_and_slide"));
}
