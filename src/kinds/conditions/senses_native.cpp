// How the conditions about what a character sees are answered while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/conditions/senses.h"
#include "sc_machine.h"
#include "world/senses.h"

namespace {

bool check_can_see(SCMachineBase *machine, Object *condition) {
	Node *body = node_for_path(machine, SC_SETTING(condition, body_path));
	Node *perception = senses_of(body);
	if (!perception) {
		warn_condition_once(machine, condition, SC_NAME("_warn_can_see"), SCCanSeeCondition::NO_SENSES, body);
		return false;
	}
	Node *target = live_node(perception->get(SC_NAME("target")));
	if (!target || !(bool)perception->get(SC_NAME("can_see_target"))) {
		return false;
	}
	const StringName group = SC_SETTING(condition, group);
	if (!group.is_empty() && !target->is_in_group(group)) {
		return false;
	}
	store(machine, SC_SETTING(condition, store_seen_in), target);
	return true;
}

bool check_target_lost(SCMachineBase *machine, Object *condition) {
	Node *body = node_for_path(machine, SC_SETTING(condition, body_path));
	Node *perception = senses_of(body);
	if (!perception) {
		warn_condition_once(machine, condition, SC_NAME("_warn_target_lost"), SCTargetLostCondition::NO_SENSES, body);
		return false;
	}
	if ((bool)SC_SETTING(condition, only_when_forgotten)) {
		if ((bool)perception->call(SC_NAME("has_a_target"))) {
			return false;
		}
		const Variant last_lost = perception->get(SC_NAME("last_lost_position"));
		const Variant last_heard = perception->get(SC_NAME("last_heard_position"));
		return last_lost.get_type() != Variant::NIL && last_heard != last_lost;
	}
	const double out_of_sight_for = SC_SETTING(condition, out_of_sight_for);
	const double remember_for = perception->get(SC_NAME("remember_for"));
	if (remember_for > 0 && out_of_sight_for >= remember_for) {
		condition->call(SC_NAME("_warn_target_lost"), machine, SCTargetLostCondition::FORGETS_FIRST, perception);
	}
	return perception->call(SC_NAME("has_lost_it"), out_of_sight_for);
}

} // namespace

SC_NATIVES(senses) {
	register_native_condition("SCCanSeeCondition", &check_can_see);
	register_native_condition("SCTargetLostCondition", &check_target_lost);
}
