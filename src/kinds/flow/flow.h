// The flow kinds: what paces and directs a state.
#pragma once

#include "kinds/kind.h"

#include <vector>

// Waits a number of seconds and finishes.
class SCWaitAction : public SCMachineAction {
	SC_KIND(SCWaitAction, SCMachineAction, .uses_run_mode = false)

public:
	double seconds = 1.0;
	double random_extra = 0.0;
	bool real_time = false;

	String _summary() const override;
	bool _finishes_as_it_starts() const override;
};

// Sends a named event, here or elsewhere, now or after a while.
class SCSendEventAction : public SCMachineAction {
	SC_KIND(SCSendEventAction, SCMachineAction, .needs_every_tick = When::REPEATING)

public:
	enum Reach : int { THIS_MACHINE, A_GROUP, EVERY_MACHINE, A_NODE };
	/// What _warn_send has words for.
	enum Problem : int { NO_EVENT, NO_GROUP, NO_NODE, NO_MACHINE };

	StringName event_name;
	Reach reach = THIS_MACHINE;
	StringName to_group;
	NodePath to_node_path;
	Variant data;
	StringName data_variable;
	double delay = 0;
	StringName delay_variable;

	/// Remembers who sent an event last, and tells.
	static void note_sender(const StringName &p_sent, Node *p_from);
	static Node *sender_of(const StringName &p_sent);

	String _summary() const override;
	bool _finishes_as_it_starts() const override;
	PackedStringArray _events_sent() const override;

	void _send_later(SCMachineBase *m, int index);
	void _warn_send(SCMachineBase *m, int index, int which, Node *node);
};

// Sets, adds to, takes from, multiplies or toggles a variable of the machine.
class SCSetVariableAction : public SCMachineAction {
	SC_KIND(SCSetVariableAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	enum Operation : int { SET, ADD, MULTIPLY, TOGGLE, SUBTRACT };

	StringName variable_name;
	Operation operation = SET;
	Variant value = 1.0;
	bool per_second = false;

	String _summary() const override;
	PackedStringArray _variables_read() const override;
	PackedStringArray _variables_written() const override;

	void _warn_nothing_picked(SCMachineBase *m, int index);
	void _warn_no_number(SCMachineBase *m, int index, const Variant &held);

private:
	bool adds_or_subtracts() const { return operation == ADD || operation == SUBTRACT; }
};

// Prints a line to the engine's output.
class SCPrintAction : public SCMachineAction {
	SC_KIND(SCPrintAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	enum Level : int { MESSAGE, WARNING, ERROR };

	String text = "Hello";
	Level level = MESSAGE;

	String _summary() const override;
};
