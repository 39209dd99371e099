// What the quest kinds do while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/quests/quest_script.h"
#include "kinds/quests/quests.h"

#include <godot_cpp/classes/scene_tree.hpp>

namespace {

struct QuestAction : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) final {
		Object *quest = live_object(SC_SETTING(action, quest));
		const int problem = quest ? work(machine, action, quest) : (int)SCQuestProblem::NO_QUEST;
		if (problem != NONE) {
			warn(machine, action, index, problem);
		}
		machine->finish(index);
	}

protected:
	static constexpr int NONE = -1;

	/// Answers the problem, or NONE.
	virtual int work(SCMachineBase *machine, Object *action, Object *quest) = 0;
	virtual void warn(SCMachineBase *machine, Object *action, int index, int problem) {
		action->call(SC_NAME("_warn_quest"), machine, index, problem);
	}

	static SceneTree *tree_of(SCMachineBase *machine) {
		return machine->is_inside_tree() ? machine->get_tree() : nullptr;
	}
};

/// For those that take a quest however it stands.
struct AnyQuestAction : QuestAction {
	void warn(SCMachineBase *machine, Object *action, int index, int problem) final {
		action->call(SC_NAME("_warn_quest"), machine, index);
	}
};

struct StartQuest final : AnyQuestAction {
	int work(SCMachineBase *machine, Object *action, Object *quest) override {
		quest_script().call(SC_NAME("start"), quest, tree_of(machine));
		return NONE;
	}
};

struct CompleteQuest final : AnyQuestAction {
	int work(SCMachineBase *machine, Object *action, Object *quest) override {
		quest_script().call(SC_NAME("complete"), quest, tree_of(machine));
		return NONE;
	}
};

template <bool FAILS>
struct EndQuest final : QuestAction {
	int work(SCMachineBase *machine, Object *action, Object *quest) override {
		if (status_of_quest(quest) != SCQuestStatus::ACTIVE) {
			return (int)SCQuestProblem::NOT_UNDER_WAY;
		}
		quest_script().call(FAILS ? SC_NAME("fail") : SC_NAME("abandon"), quest);
		return NONE;
	}
};

struct TrackQuest final : QuestAction {
	int work(SCMachineBase *machine, Object *action, Object *quest) override {
		if (status_of_quest(quest) == SCQuestStatus::NOT_STARTED) {
			return (int)SCQuestProblem::NOT_BEGUN;
		}
		quest_script().call(SC_NAME("track"), quest, SC_SETTING(action, tracked));
		return NONE;
	}
};

} // namespace

SC_NATIVES(quests) {
	register_native_action<StartQuest>("start_quest");
	register_native_action<CompleteQuest>("complete_quest");
	register_native_action<EndQuest<true>>("fail_quest");
	register_native_action<EndQuest<false>>("abandon_quest");
	register_native_action<TrackQuest>("track_quest");
}
