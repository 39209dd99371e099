// How the conditions about the player's progress are answered while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/conditions/progress.h"
#include "kinds/quests/quest_script.h"
#include "kinds/ui/dialogue_scripts.h"

namespace {

bool check_quest_is(SCMachineBase *machine, Object *condition) {
	const Object *quest = live_object(SC_SETTING(condition, quest));
	if (!quest) {
		condition->call(SC_NAME("_warn_quest_is"), machine);
		return false;
	}
	return (int64_t)status_of_quest(quest) == (int64_t)SC_SETTING(condition, status);
}

bool check_quest_step_is(SCMachineBase *machine, Object *condition) {
	using K = SCQuestStepIsCondition;
	const Object *quest = live_object(SC_SETTING(condition, quest));
	const int64_t step = SC_SETTING(condition, step);
	const Variant steps = quest ? quest->get(SC_NAME("steps")) : Variant();
	if (steps.get_type() != Variant::ARRAY || step < 0 || step >= Array(steps).size()) {
		condition->call(SC_NAME("_warn_quest_step_is"), machine);
		return false;
	}
	const int64_t status = SC_SETTING(condition, status);
	if (status == K::DONE || status == K::NOT_DONE) {
		const bool is_done = quest_script().call(SC_NAME("step_done"), quest, step);
		return is_done == (status == K::DONE);
	}
	return quest_script().call(SC_NAME("step_counts_now"), quest, step);
}

bool check_dialogue_line_said(SCMachineBase *machine, Object *condition) {
	Object *dialogue = live_object(SC_SETTING(condition, dialogue));
	const StringName line = SC_SETTING(condition, line);
	if (!dialogue || !live_object(dialogue->call(SC_NAME("line"), line))) {
		condition->call(SC_NAME("_warn_dialogue_line_said"), machine);
		return false;
	}
	return conversation_script().call(SC_NAME("was_said"), dialogue, line);
}

} // namespace

SC_NATIVES(progress) {
	register_native_condition("SCQuestIsCondition", &check_quest_is);
	register_native_condition("SCQuestStepIsCondition", &check_quest_step_is);
	register_native_condition("SCDialogueLineSaidCondition", &check_dialogue_line_said);
}
