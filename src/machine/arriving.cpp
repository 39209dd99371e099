// Machines that come with a scene enter their first states when all of it is there.
//
// The engine makes the nodes of a scene ready one by one, and until the last one is, parents take no children, and
// machines further down hear nothing. So a machine takes its values as it becomes ready, and waits here with its first
// state, or with those that it goes on in. When the scene is whole, still in the call that brings it, all enter theirs,
// in the order in which they became ready. A machine that is asked something before enters its first state for that.
//
// In a scene that comes back, the machines wait until all is as it was left.
#include "common/helper_of.h"
#include "common/ids.h"
#include "common/names.h"
#include "machine/hold.h"
#include "sc_machine_base.h"
#include "sc_native_actions.h"

#include <godot_cpp/variant/callable_method_pointer.hpp>

#include <algorithm>
#include <optional>
#include <utility>

static bool is_noted(const Node *p_node) {
	const std::vector<uint64_t> &noted = SCMachineShared::get().getting_ready;
	return std::find(noted.begin(), noted.end(), p_node->get_instance_id()) != noted.end();
}

static void forget(uint64_t p_id) { std::erase(SCMachineShared::get().getting_ready, p_id); }

static Callable forgetting(const Node *p_node) { return callable_mp_static(&forget).bind(p_node->get_instance_id()); }

/// The engine calls a node ready as soon as its `_ready` begins. So the topmost one of a scene that is coming is noted, and
/// connected until that is over. Asking for connections takes long, so only noted ones are asked.
static bool is_coming(const Node *p_node) {
	return !p_node->is_node_ready() || (is_noted(p_node) && p_node->is_connected(SC_NAME("ready"), forgetting(p_node)));
}

static void note_scene_around(Node *p_node) {
	Node *topmost = nullptr;
	for (Node *node = p_node; node; node = node->get_parent()) {
		if (is_noted(node)) {
			return;
		}
		topmost = node->is_node_ready() ? topmost : node;
	}
	if (topmost) {
		SCMachineShared::get().getting_ready.push_back(topmost->get_instance_id());
		topmost->connect(SC_NAME("ready"), forgetting(topmost), Object::CONNECT_ONE_SHOT);
	}
}

bool SCMachineBase::is_scene_coming() const {
	const Node *node = is_inside_tree() ? this : nullptr;
	while (node && !is_coming(node)) {
		node = node->get_parent();
	}
	return node != nullptr;
}

void SCMachineBase::arrive_later(Array p_states) {
	resume_states = p_states;
	is_arriving = true;
	note_scene_around(this);
	std::vector<uint64_t> &newcomers = SCMachineShared::get().newcomers;
	if (newcomers.empty()) {
		// Nothing tells when a node has been switched on, and one that is to be made ready anew never counts as ready.
		callable_mp_static(&SCMachineBase::let_newcomers_arrive).call_deferred(true);
	}
	newcomers.push_back(get_instance_id());
}

void SCMachineBase::enter_awaited_states() {
	const Hold hold(this);
	is_arriving = false;
	const Array states = std::exchange(resume_states, Array());
	if (begun) {
		go_to_state(states[0]);
	} else {
		_core_resume(states);
	}
	replay_held_events();
}

void SCMachineBase::let_newcomers_arrive(bool p_all) {
	if (ValuesOnly::many) {
		return;
	}
	SCMachineShared &shared = SCMachineShared::get();
	// A scene that is made in another one's `_ready` is whole before that one is.
	const auto is_coming = [](uint64_t p_id) {
		const SCMachineBase *machine = node_of<SCMachineBase>(p_id);
		return machine && machine->is_scene_coming();
	};
	if (!p_all && std::any_of(shared.newcomers.begin(), shared.newcomers.end(), is_coming)) {
		return;
	}
	// Machines that these bring along arrive meanwhile, and have a list of their own: else each would have the next one
	// of this list arrive inside its own arrival, until the stack ends.
	shared.arrivals_under_way++;
	for (const uint64_t id : std::exchange(shared.newcomers, {})) {
		SCMachineBase *machine = node_of<SCMachineBase>(id);
		if (machine && machine->is_inside_tree()) {
			machine->arrive();
		}
	}
	shared.arrivals_under_way--;
}

bool SCMachineBase::are_machines_arriving() {
	const SCMachineShared &shared = SCMachineShared::get();
	return !shared.newcomers.empty() || shared.arrivals_under_way > 0;
}

/// While a scene comes back. All that comes in between is whole by the end of that.
static void hold_newcomers(bool p_on) {
	static std::optional<SCMachineBase::ValuesOnly> held;
	if (p_on) {
		held.emplace();
	} else {
		held.reset();
		SCMachineBase::let_newcomers_arrive(true);
	}
}

SC_NATIVES(arriving) { register_native_helper("hold_newcomers", &helper_of<&hold_newcomers>); }
