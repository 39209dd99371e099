// The conditions about the player's progress: how a quest and its steps stand, and what was said.
#pragma once

#include "kinds/kind.h"

class SCQuestIsCondition : public SCMachineCondition {
	SC_CONDITION(SCQuestIsCondition)

public:
	Ref<Resource> quest;
	int64_t status = 1;

	void _warn_quest_is(SCMachineBase *m);
};

class SCQuestStepIsCondition : public SCMachineCondition {
	SC_CONDITION(SCQuestStepIsCondition)

public:
	enum StepStatus : int { DONE, NOT_DONE, TO_DO_NOW };

	int64_t step = 0;
	StepStatus status = DONE;

	void set_quest(const Ref<Resource> &p_quest);
	Ref<Resource> get_quest() const { return quest; }

	String _summary() const override;
	void _warn_quest_step_is(SCMachineBase *m);

protected:
	void _validate_property(PropertyInfo &p_property) const;

private:
	Ref<Resource> quest;
	Array steps() const;
};

class SCDialogueLineSaidCondition : public SCMachineCondition {
	SC_CONDITION(SCDialogueLineSaidCondition)

public:
	StringName line;

	void set_dialogue(const Ref<Resource> &p_dialogue);
	Ref<Resource> get_dialogue() const { return dialogue; }

	String _summary() const override;
	void _warn_dialogue_line_said(SCMachineBase *m);

protected:
	void _validate_property(PropertyInfo &p_property) const;

private:
	Ref<Resource> dialogue;
};
