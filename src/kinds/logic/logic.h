// The logic kinds: asking a question inside a state, and what follows from answers and values.
#pragma once

#include "kinds/kind.h"

// Asks one condition, keeps the answer and sends an event for it.
class SCCheckAction : public SCMachineAction {
	SC_KIND(SCCheckAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	Ref<SCMachineCondition> condition;
	StringName store_in;
	StringName true_event;
	StringName false_event;
	bool only_when_it_changes = true;

	String _summary() const override;
	bool _wants_physics() const override;
	bool _needs_every_tick() const override;
	PackedStringArray _variables_to_watch() const override;
	PackedStringArray _variables_read() const override;
	PackedStringArray _variables_written() const override;
	TypedArray<StringName> _optional_names() const override;
	SCAwaitedPress _awaited_press() const override;
	void _suit_2d() override;

	void _warn_no_question(SCMachineBase *m, int index);

protected:
	String question() const;
};

// Works one true or false out of two and keeps the answer.
class SCBoolOperatorAction : public SCMachineAction {
	SC_KIND(SCBoolOperatorAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	enum Operation : int { AND, OR, NOT, XOR };

	Operation operation = AND;
	bool first = false;
	StringName first_variable;
	bool second = false;
	StringName second_variable;
	StringName store_in;

	String _summary() const override;
	void _warn_nowhere_to_store(SCMachineBase *m, int index);

private:
	bool takes_second() const { return operation != NOT; }
};

// Sends the event of the first case that a variable's value matches.
class SCSwitchAction : public SCMachineAction {
	SC_KIND(SCSwitchAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	enum Test : int { IS_EQUAL_TO, IS_BELOW };
	/// What _warn_switch has words for.
	enum Problem : int { NO_VARIABLE, NO_EVENT };

	StringName variable_name;
	Test test = IS_EQUAL_TO;
	TypedArray<String> cases;
	TypedArray<StringName> events;
	StringName otherwise_event;
	bool only_when_it_changes = true;

	String _summary() const override;
	bool _needs_every_tick() const override;
	PackedStringArray _variables_to_watch() const override;
	PackedStringArray _variables_read() const override;

	/// What it would send for this value.
	StringName event_for(const Variant &held);
	/// What is wrong with the list of cases, for the editor.
	PackedStringArray case_problems() const;
	void _warn_switch(SCMachineBase *m, int index, int which, const Variant &held, int matched);
};
