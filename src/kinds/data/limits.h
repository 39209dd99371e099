// The data kinds that keep a number in bounds.
#pragma once

#include "kinds/kind.h"

// Keeps a variable in a range and tells when it reaches an end.
class SCClampAction : public SCMachineAction {
	SC_KIND(SCClampAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING,
			.needs_every_tick = When::NEVER, .every_frame_at_first = true)

public:
	StringName variable_name;
	double minimum = 0;
	double maximum = 1;
	StringName at_minimum_event;
	StringName at_maximum_event;

	String _summary() const override;
	PackedStringArray _variables_to_watch() const override;

	void _warn_no_variable(SCMachineBase *m, int index);
	void _warn_upside_down(SCMachineBase *m, int index);
};

// Keeps a meter that empties while something is being done and fills up again afterwards.
class SCStaminaAction : public SCMachineAction {
	SC_KIND(SCStaminaAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	StringName variable_name = "stamina";
	double most = 100;
	bool spends_here = true;
	StringName drains_while_held;
	double drain_rate = 25;
	double recover_rate = 15;
	double rests_first = 0.5;
	StringName empty_event;
	StringName full_event;

	String _summary() const override;
	PackedStringArray _variables_read() const override;
	PackedStringArray _variables_written() const override;

	/// What the meter starts with when the editor makes its variable.
	double brought_starting_value(const StringName &setting) const { return most; }
	void _warn_stamina(SCMachineBase *m, int index);
};
