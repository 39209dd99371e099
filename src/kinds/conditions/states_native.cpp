// How the conditions about states are answered while a machine runs.
#include "common/elapsed.h"
#include "common/loops.h"
#include "kinds/action_shapes.h"
#include "kinds/conditions/states.h"
#include "sc_machine.h"

#include <godot_cpp/variant/utility_functions.hpp>

#include <algorithm>

namespace {

bool check_timeout(SCMachineBase *machine, Object *condition) {
	Dictionary memory = machine->condition_slot();
	if (!memory.has(SC_NAME("extra"))) {
		memory[SC_NAME("extra")] = UtilityFunctions::randf() * (double)SC_SETTING(condition, random_extra);
	}
	return have_gone_by(
			machine->state_time(), (double)SC_SETTING(condition, seconds) + (double)memory[SC_NAME("extra")]);
}

/// The state of that name, also in a machine that isn't running, so that a wrong name is reported early.
Ref<Resource> state_named(SCMachineBase *other, const StringName &name) {
	if (name.is_empty()) {
		return {};
	}
	if (other->is_running()) {
		return other->find_state(name);
	}
	Object *asked = other->get(SC_NAME("template")).get_validated_object();
	const Array states = (asked ? asked : other)->call(SC_NAME("all_states"));
	for (int64_t i = 0; i < states.size(); i++) {
		const Ref<Resource> state = states[i];
		if (state.is_valid() && StringName(state->get(SC_NAME("state_name"))) == name) {
			return state;
		}
	}
	return {};
}

/// Several may have that name, in different states.
bool is_in_state_called(SCMachineBase *machine, const StringName &name) {
	const Array active = machine->active_states();
	return std::any_of(begin(active), end(active), [&name](const Variant &state) {
		return StringName(live_object(state)->get(SC_NAME("state_name"))) == name;
	});
}

bool check_in_state(SCMachineBase *machine, Object *condition) {
	const NodePath path = SC_SETTING(condition, machine_path);
	SCMachineBase *other = path.is_empty() ? machine : SCMachine::machine_of_or_above(machine_node_at(machine, path));
	if (!other) {
		warn_condition_once(machine, condition, SC_NAME("_warn_in_state"), SCInStateCondition::NO_MACHINE, Variant());
		return false;
	}
	const Ref<Resource> state = state_named(other, SC_SETTING(condition, state_name));
	if (state.is_null()) {
		warn_condition_once(machine, condition, SC_NAME("_warn_in_state"), SCInStateCondition::NO_SUCH_STATE, other);
		return false;
	}
	return other->is_running() && is_in_state_called(other, SC_SETTING(condition, state_name));
}

/// The action of the running state that asks this condition: the one whose memory the condition uses. -1 for none.
int asking_action(SCMachineBase *machine) {
	const Ref<Resource> state = machine->running_state();
	if (state.is_null()) {
		return -1;
	}
	const Variant memory = machine->condition_slot();
	const int count = (int)Array(state->get(SC_NAME("actions"))).size();
	for (int i = 0; i < count; i++) {
		if (UtilityFunctions::is_same(machine->slot(i), memory)) {
			return i;
		}
	}
	return -1;
}

bool check_sub_state_finished(SCMachineBase *machine, Object *condition) {
	return machine->sub_state_finished() &&
			(!(bool)SC_SETTING(condition, require_own_actions) || machine->actions_done_except(asking_action(machine)));
}

} // namespace

SC_NATIVES(states) {
	register_native_condition("SCTimeoutCondition", &check_timeout);
	register_native_condition("SCInStateCondition", &check_in_state);
	register_native_condition("SCSubStateFinishedCondition", &check_sub_state_finished);
}
