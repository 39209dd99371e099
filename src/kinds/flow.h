// The flow kinds: what paces and directs a state.
#pragma once

#include "../sc_kind.h"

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
