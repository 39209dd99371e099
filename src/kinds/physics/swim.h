// The Swim kind: lets a character body move through water.
#pragma once

#include "kinds/kind.h"

// Takes a character's weight away in the water, and swims it up and down.
class SCSwimAction : public SCMachineAction {
	SC_KIND(SCSwimAction, SCMachineAction, .physics = true, .uses_run_mode = false,
			.finishes_as_it_starts = When::ALWAYS, .is_taken_off = true)

public:
	/// What _warn_swim has words for.
	enum Problem : int { NO_CHARACTER, NO_WATER, NOT_MONITORING };

	NodePath body_path;
	NodePath water_path;
	double settles_at = 0.4;
	StringName up_input;
	StringName down_input;
	double swim_speed = 2.0;
	StringName entered_event;
	StringName left_event;

	/// Where a swimming body keeps the weight that it has out of the water, for scripts.
	static StringName was_gravity() { return SC_NAME("tallowmere_weight_out_of_water"); }

	String _summary() const override;
	void _warn_swim(SCMachineBase *m, int index, int which, Node *node);
};
