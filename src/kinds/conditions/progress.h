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
	Ref<Resource> get_dialogue() const;

	String _summary() const override;
	void _warn_dialogue_line_said(SCMachineBase *m);

protected:
	bool _get(const StringName &p_name, Variant &r_value) const;
	bool _set(const StringName &p_name, const Variant &p_value);
	void _get_property_list(List<PropertyInfo> *p_list) const;
	void _validate_property(PropertyInfo &p_property) const;

private:
	/// A dialogue with a file of its own goes by the name of that. So it can ask about its own lines, and two about each other:
	/// the engine neither saves nor loads resources that hold each other.
	mutable StringName dialogue_file;
	/// One without.
	mutable Ref<Resource> dialogue;

	void go_by_file() const;
};
