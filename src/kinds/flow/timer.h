// The Timer kind: counts a variable down to zero, or up like a stopwatch.
#pragma once

#include "kinds/kind.h"

class SCTimerAction : public SCMachineAction {
	SC_KIND(SCTimerAction, SCMachineAction, .takes_time = true, .uses_run_mode = false,
			.works_after_finishing = When::NEVER)

public:
	StringName variable_name = "time left";
	double seconds = 10.0;
	bool restart_each_time = true;
	StringName finished_event = "TimeUp";
	bool count_up = false;

	String _summary() const override;
	String _holds_its_state() const override;
	PackedStringArray _variables_read() const override;
	PackedStringArray _variables_written() const override;

	void _warn_no_variable(SCMachineBase *m, int index);
	void _warn_another(SCMachineBase *m, int index, const StringName &shared);
};
