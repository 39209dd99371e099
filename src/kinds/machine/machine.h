// The machine kinds: what looks at this machine, steers it, or reaches another one.
#pragma once

#include "design/template.h"
#include "kinds/kind.h"

// Calls off the events that Send Event actions still wait to send.
class SCCancelDelayedEventsAction : public SCMachineAction {
	SC_KIND(SCCancelDelayedEventsAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER)

public:
	enum Which : int { ALL, ONE_EVENT };

	Which which = ALL;
	StringName event_name;

	String _summary() const override;
	PackedStringArray _events_sent() const override { return {}; }
	void _warn_cancel(SCMachineBase *m, int index);
};

// Starts, stops, restarts, pauses or resumes a machine.
class SCEnableMachineAction : public SCMachineAction {
	SC_KIND(SCEnableMachineAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	enum What : int { START, STOP, RESTART, PAUSE, RESUME };

	NodePath machine_path;
	What what = START;

	String _summary() const override;
	void _warn_no_machine(SCMachineBase *m, int index);

private:
	String what_in_words() const;
};

// Hands the events of this machine on to another one while its state runs.
class SCForwardEventsAction : public SCMachineAction {
	SC_KIND(SCForwardEventsAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER)

public:
	enum Which : int { EVERY_EVENT, ONLY_THESE, ALL_BUT_THESE };
	/// What _warn_forward has words for.
	enum Problem : int { NOTHING_PICKED, NO_MACHINE, ITSELF };

	NodePath machine_path;
	Which which = EVERY_EVENT;
	TypedArray<StringName> events;
	bool set_as_handled = false;

	String _summary() const override;
	PackedStringArray _events_sent() const override { return {}; }
	void _warn_forward(SCMachineBase *m, int index, int which_warning, const StringName &event_name);
};

/// What the kinds that keep a name have words for.
enum class SCNameProblem : int { NOWHERE_TO_STORE, NOT_A_TEXT, NO_MACHINE_TO_ASK };

// Keeps the name of the event that led into this state.
class SCGetLastEventAction : public SCMachineAction {
	SC_KIND(SCGetLastEventAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER)

public:
	StringName store_in = "event";

	String _summary() const override;
	void _warn_get(SCMachineBase *m, int index, int which, const Variant &now);
};

// Keeps the name of the state that the machine came from.
class SCGetPreviousStateAction : public SCMachineAction {
	SC_KIND(SCGetPreviousStateAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER)

public:
	StringName store_in = "previous";

	String _summary() const override;
	void _warn_get(SCMachineBase *m, int index, int which, const Variant &now);
};

// Keeps the name of the state that a machine is in.
class SCGetStateAction : public SCMachineAction {
	SC_KIND(SCGetStateAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	NodePath machine_path;
	StringName store_in;

	String _summary() const override;
	void _warn_get(SCMachineBase *m, int index, int which, const Variant &now);
};

// Goes back to the state that the machine came from.
class SCGoToPreviousStateAction : public SCMachineAction {
	SC_KIND(SCGoToPreviousStateAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER)

public:
	/// What _warn_go_back has words for.
	enum Problem : int { CAME_FROM_NOWHERE, CAME_FROM_ITSELF };

	String _summary() const override;
	void _warn_go_back(SCMachineBase *m, int index, int which, const Ref<SCMachineState> &state);
};

// Reads, writes or adds to a variable of another machine.
class SCMachineVariableAction : public SCMachineAction {
	SC_KIND(SCMachineVariableAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	enum Direction : int { GET, SET, ADD };
	/// What _warn_machine_variable has words for.
	enum Problem : int {
		NONE = -1,
		NO_MACHINE,
		NOTHING_PICKED,
		NOTHING_TO_ADD_TO,
		NOT_A_NUMBER,
		NOTHING_PICKED_HERE,
		NO_SUCH_VARIABLE
	};

	NodePath machine_path;
	Direction direction = GET;
	StringName their_variable;
	StringName my_variable;
	double amount = -1.0;

	String _summary() const override;
	PackedStringArray _variables_read() const override;
	PackedStringArray _variables_written() const override;
	void _warn_machine_variable(SCMachineBase *m, int index, int which, SCMachineBase *other, const Variant &theirs);
};
