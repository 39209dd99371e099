// Asking a condition for an action: with the memory that belongs to this question, and by the shortest road.
//
// Questions nest: a condition may ask others. Each has its own memory, and the outer one's comes back afterwards.
#include "common/names.h"
#include "machine/hold.h"
#include "sc_condition.h"
#include "sc_machine_base.h"
#include "sc_native_actions.h"

using namespace godot;

Dictionary SCMachineBase::condition_slot(int p_index) {
	return condition_memory.get_type() == Variant::DICTIONARY ? (Dictionary)condition_memory : Dictionary();
}

bool SCMachineBase::ask(Object *p_condition, int p_action_index, const Variant &p_record) {
	if (!p_condition) {
		return false;
	}
	const Hold hold(this);
	// The condition belongs to an action, which somebody may take apart while it is asked.
	const Variant kept = p_condition;
	const Variant memory_before = condition_memory;
	const int action_before = condition_action;
	condition_memory = p_record.get_type() == Variant::NIL ? Variant(slot(p_action_index)) : p_record;
	condition_action = p_action_index;

	bool answer;
	SCMachineCondition *condition = Object::cast_to<SCMachineCondition>(p_condition);
	SCMachineAction *action = condition ? nullptr : Object::cast_to<SCMachineAction>(p_condition);
	if (condition && !condition->from_variables.is_empty()) {
		condition->read_variables(this);
	} else if (action && !action->from_variables.is_empty()) {
		// A script's action may answer questions too.
		action->read_variables(this);
	}
	if (const SCNativeCheck check = native_check_for(p_condition)) {
		answer = check(this, p_condition);
	} else if (condition) {
		answer = condition->check(this, p_action_index);
	} else {
		answer = p_condition->call(SC_NAME("check"), this, p_action_index);
	}
	const bool inverted = condition ? condition->invert : (bool)p_condition->get(SC_NAME("invert"));

	condition_memory = memory_before;
	condition_action = action_before;
	return answer != inverted;
}

bool SCMachineBase::ask_compiled(Object *p_condition, int p_index) {
	const SCNativeCheck check = p_condition ? inherited_native_check_for(p_condition) : nullptr;
	if (!check) {
		return false;
	}
	const Hold hold(this);
	if (condition_memory.get_type() == Variant::DICTIONARY) {
		return check(this, p_condition);
	}
	condition_memory = p_index >= 0 ? slot(p_index) : Dictionary();
	condition_action = p_index;
	const bool answer = check(this, p_condition);
	condition_memory = Variant();
	condition_action = -1;
	return answer;
}
