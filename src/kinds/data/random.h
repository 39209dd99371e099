// The random data kinds: a number between two bounds, and the seed that all chance follows.
#pragma once

#include "kinds/kind.h"

// Draws a number between two bounds.
class SCRandomNumberAction : public SCMachineAction {
	SC_KIND(SCRandomNumberAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	double minimum = 0;
	double maximum = 1;
	bool whole_numbers = false;
	StringName store_in;

	String _summary() const override;
	void _warn_no_store(SCMachineBase *m, int index);
};

// Seeds the engine's one random generator, so that a run can be played again.
class SCRandomSeedAction : public SCMachineAction {
	SC_KIND(SCRandomSeedAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	enum Pick : int { A_NEW_ONE, THIS_ONE };

	Pick pick = A_NEW_ONE;
	int64_t use_seed = 1;
	StringName store_in = "seed";

	String _summary() const override;
};
