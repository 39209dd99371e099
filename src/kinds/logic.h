// The logic kinds: asking a question inside a state.
#pragma once

#include "../sc_condition.h"
#include "../sc_kind.h"
#include "../sc_machine_base.h"
#include "../sc_words.h"

// Asks one condition, as a transition would, keeps the answer and sends an event for it.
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
	void _suit_2d() override;

	void _warn_no_question(SCMachineBase *m, int index);
};
