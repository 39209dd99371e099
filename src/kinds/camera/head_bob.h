// The Head Bob kind: moves a first-person view as a walking head moves.
#pragma once

#include "kinds/kind.h"

// Bobs a node as the character that it is under walks and lands.
class SCHeadBobAction : public SCMachineAction {
	SC_KIND(SCHeadBobAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	/// What _warn_head_bob has words for.
	enum Problem : int { NO_NODE, NO_BODY };

	NodePath node_path;
	NodePath body_path;
	double height = 0.05;
	double sway = 0.025;
	double stride = 1.6;
	double full_speed = 5.0;
	double landing_dip = 0.1;
	StringName landed_event;
	StringName step_event;

	/// How far a step carries a character that goes this fast.
	double stride_at(double speed) const;

	String _summary() const override;
	void _warn_head_bob(SCMachineBase *m, int index, int which, Node *bobbing);
};
