// Questions that are asked too early.
//
// A new Check asks once, as its state begins. When only a yes leads on from there and that can only come later, the machine
// stands still for good.
//
// Many ask once on purpose: whether the boss was beaten on the last visit, what the dice say, what this machine was set to. So
// only those count that ask what goes on around the machine just now, or for a variable that is written meanwhile.
#include "common/names.h"
#include "design/faults.h"
#include "design/lists.h"
#include "design/neighbours.h"
#include "design/transition.h"
#include "design/variable.h"
#include "sc_action.h"
#include "sc_condition.h"

#include <algorithm>

namespace {

/// One that waits for other actions asks when they are done, and means it.
const SCMachineCondition *asked_at_once(const SCMachineAction *p_action) {
	const auto *condition = Object::cast_to<SCMachineCondition>(live_object(p_action->get(SC_NAME("condition"))));
	const bool waits = p_action->wait_for_previous || (condition && condition->wait_for_actions);
	return !p_action->disabled && !waits && p_action->finishes_as_it_starts() ? condition : nullptr;
}

/// The event that every way out of the state and of those around it waits for; empty when there are several.
StringName only_way_on(const Array &p_all_states, const SCMachineState *p_from) {
	StringName only;
	for (const SCMachineState *around : live_in<SCMachineState>(p_all_states)) {
		if (!around->contains(p_from)) {
			continue;
		}
		for (const SCMachineTransition *transition : live_in<SCMachineTransition>(around->transitions)) {
			if (!only.is_empty() && transition->event != only) {
				return StringName();
			}
			only = transition->event;
		}
	}
	return only == SCMachineTransition::finished_event() ? StringName() : only;
}

/// Whether only one of the two answers sends the event.
bool may_say_no(const SCMachineAction *p_action, const StringName &p_event) {
	return (p_action->get(SC_NAME("true_event")) == Variant(p_event)) !=
			(p_action->get(SC_NAME("false_event")) == Variant(p_event));
}

/// Whether it is so for an action that may act while the machine is in the state, after the state has begun.
template <typename F>
bool any_meanwhile(const Array &p_all_states, const SCMachineState *p_in, const F &p_is_so) {
	for (const SCMachineState *state : live_in<SCMachineState>(p_all_states)) {
		if (!are_active_together(p_all_states, state, p_in)) {
			continue;
		}
		const bool has_begun = state->contains(p_in);
		for (const SCMachineAction *action : live_in<SCMachineAction>(state->actions)) {
			if (!action->disabled && !(has_begun && action->finishes_as_it_starts()) && p_is_so(action)) {
				return true;
			}
		}
	}
	return false;
}

bool asks_what_goes_on(const SCMachineCondition *p_condition) {
	static const PackedStringArray &kinds = *new PackedStringArray({"SCCanSeeCondition", "SCDistanceCondition",
			"SCInRangeCondition", "SCInWaterCondition", "SCInputCondition", "SCOnScreenCondition",
			"SCTargetLostCondition", "SCTimeoutCondition", "SCTouchingCondition", "SCVariableChangedCondition"});
	return kinds.has(p_condition->get_class());
}

} // namespace

void add_question_faults(const Array &p_all_states, const Array &p_variables, const Object *p_design, Node *p_scene,
		PackedStringArray &r_faults) {
	for (const SCMachineState *state : live_in<SCMachineState>(p_all_states)) {
		const StringName way_on = state->inner_starts().is_empty() ? only_way_on(p_all_states, state) : StringName();
		if (way_on.is_empty()) {
			continue;
		}
		const auto is_written = [&](const String &p_name) {
			const SCMachineVariable *variable = SCMachineVariable::find_in(p_variables, p_name);
			return any_meanwhile(p_all_states, state, [&](const SCMachineAction *p_action) {
				return p_action->variables_written().has(p_name);
			}) || ((!variable || variable->is_global) && is_filled_by_others(p_name, p_scene, p_design));
		};
		for (const SCMachineAction *action : live_in<SCMachineAction>(state->actions)) {
			const SCMachineCondition *condition = asked_at_once(action);
			if (!condition || !may_say_no(action, way_on)) {
				continue;
			}
			const PackedStringArray read = condition->variables_read();
			const bool comes_later = condition->depends_only_on_variables()
					? std::any_of(begin(read), end(read), is_written)
					: asks_what_goes_on(condition);
			if (comes_later && !is_sent_by_others(way_on, p_scene, p_design) &&
					!any_meanwhile(p_all_states, state,
							[&](const SCMachineAction *p_action) { return p_action->events_sent().has(way_on); })) {
				r_faults.push_back(vformat("%s: %s asks only once, as the state begins, and nothing else leads on. To "
										   "have it go on asking, pick Every Frame under its Run Mode.",
						state->state_name, title_of(action)));
			}
		}
	}
}
