// Asking a condition for an action: with the memory that belongs to this question, and by the shortest road.
//
// Questions nest: a condition may ask others. Each has its own memory, and the outer one's comes back afterwards.
#include "common/names.h"
#include "machine/hold.h"
#include "sc_condition.h"
#include "sc_machine_base.h"
#include "sc_native_actions.h"

#include <utility>

Dictionary SCMachineBase::condition_slot(int p_index) {
	if (condition_memory.get_type() == Variant::NIL && condition_action >= 0) {
		// Most conditions remember nothing.
		condition_memory = slot_to_keep(condition_action);
	}
	return condition_memory.get_type() == Variant::DICTIONARY ? (Dictionary)condition_memory : Dictionary();
}

/// Turned round where the designer wants that.
static bool answer_of_condition(SCMachineBase *p_machine, SCMachineCondition *p_condition, int p_action_index) {
	if (!p_condition->from_variables.is_empty()) {
		p_condition->read_variables(p_machine);
	}
	const SCNativeCheck check = p_condition->compiled_check();
	const bool answer = check ? check(p_machine, p_condition) : p_condition->check(p_machine, p_action_index);
	return answer != p_condition->invert;
}

/// The same for an object that isn't a condition: whatever has a `check`, such as a script's action.
static bool answer_of_object(SCMachineBase *p_machine, Object *p_object, int p_action_index) {
	SCMachineAction *action = Object::cast_to<SCMachineAction>(p_object);
	if (action && !action->from_variables.is_empty()) {
		action->read_variables(p_machine);
	}
	const SCNativeCheck check = native_check_for(p_object);
	const bool answer =
			check ? check(p_machine, p_object) : (bool)p_object->call(SC_NAME("check"), p_machine, p_action_index);
	return answer != (bool)p_object->get(SC_NAME("invert"));
}

bool SCMachineBase::ask(Object *p_condition, int p_action_index, const Variant &p_record) {
	if (!p_condition) {
		return false;
	}
	const Hold hold(this);
	// The condition belongs to an action, which a script may take apart while the condition is asked.
	const Variant kept = p_condition;
	Variant memory = p_record.get_type() == Variant::NIL && p_action_index < 0 ? Variant(Dictionary()) : p_record;
	// From here on, this holds the memory of the question that this one lies in.
	std::swap(condition_memory, memory);
	const int action_before = std::exchange(condition_action, p_action_index);

	SCMachineCondition *condition = Object::cast_to<SCMachineCondition>(p_condition);
	const bool answer = condition ? answer_of_condition(this, condition, p_action_index)
								  : answer_of_object(this, p_condition, p_action_index);

	std::swap(condition_memory, memory);
	condition_action = action_before;
	return answer;
}

bool SCMachineBase::ask_compiled(Object *p_condition, int p_index) {
	const SCNativeCheck check = p_condition ? inherited_native_check_for(p_condition) : nullptr;
	if (!check) {
		return false;
	}
	const Hold hold(this);
	if (condition_action >= 0 || condition_memory.get_type() == Variant::DICTIONARY) {
		return check(this, p_condition);
	}
	condition_memory = p_index >= 0 ? Variant() : Variant(Dictionary());
	condition_action = p_index;
	const bool answer = check(this, p_condition);
	condition_memory = Variant();
	condition_action = -1;
	return answer;
}
