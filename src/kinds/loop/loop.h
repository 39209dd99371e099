// The loop kinds: each visit of their state is one step of a walk, and sends the event for it.
//
// How far a walk has got stands in a variable of the machine, so it survives leaving the state and coming back.
#pragma once

#include "kinds/kind.h"

// Hands out the next item of a list.
class SCForEachAction : public SCMachineAction {
	SC_KIND(SCForEachAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.counts_visits = true)

public:
	/// What _warn_for_each has words for.
	enum Problem : int { NO_VARIABLE, NO_LIST };

	StringName list_variable = "list";
	StringName store_item_in = "item";
	StringName store_index_in;
	StringName next_event = "Next";
	StringName done_event = "Done";
	StringName progress_variable = "for each step";
	bool start_again_when_done = true;

	String _summary() const override;
	void _warn_for_each(SCMachineBase *m, int index, int which, const Variant &held);
};

// Sends one event a number of times, then another.
class SCRepeatAction : public SCMachineAction {
	SC_KIND(SCRepeatAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.counts_visits = true)

public:
	int64_t times = 3;
	StringName times_variable;
	StringName again_event = "Again";
	StringName done_event = "Done";
	StringName progress_variable = "repeat step";
	bool start_again_when_done = true;

	String _summary() const override;
};

// Sends the next event of a list.
class SCSequenceAction : public SCMachineAction {
	SC_KIND(SCSequenceAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.counts_visits = true)

public:
	TypedArray<StringName> events;
	bool loop = true;
	StringName done_event = "Done";
	StringName progress_variable = "sequence step";

	String _summary() const override;
	void _warn_no_events(SCMachineBase *m, int index);
};
