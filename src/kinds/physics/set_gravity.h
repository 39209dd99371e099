// The Set Gravity kind: how strong gravity is for one body, and which way it pulls.
#pragma once

#include "kinds/kind.h"

class SCSetGravityAction : public SCMachineAction {
	SC_KIND(SCSetGravityAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.is_taken_off = true)

public:
	enum Change : int { GRAVITY_SCALE, UPSIDE_DOWN, RIGHT_WAY_UP, FLIP };
	/// What _warn_set_gravity has words for.
	enum Problem : int { NO_NODE, NO_BODY };

	NodePath node_path;
	Change change = FLIP;
	double strength = 1;
	bool turn_picture = true;
	bool reset_on_exit = false;

	/// Changes the gravity of a body at once.
	void apply(Node *body);

	String _summary() const override;
	void _warn_set_gravity(SCMachineBase *m, int index, int which, Node *body);
};
