// The Punch kind.
#pragma once

#include "kinds/kind.h"

// Kicks a node's position, rotation or scale, which springs back.
class SCPunchAction : public SCMachineAction {
	SC_KIND(SCPunchAction, SCMachineAction, .uses_run_mode = false, .works_after_finishing = When::NEVER,
			.needs_every_tick = When::NEVER, .is_taken_off = true)

public:
	enum What : int { POSITION, ROTATION, SCALE };
	/// What _warn_punch has words for.
	enum Problem : int { NO_PLACE, RIGID, NO_TIME };

	NodePath node_path;
	What what = SCALE;
	Variant amount = Vector3(0.3f, 0.3f, 0.3f);
	double duration = 0.5;
	bool wait_for_end = true;

	String _summary() const override;
	bool _finishes_as_it_starts() const override;
	void _warn_punch(SCMachineBase *m, int index, int which, Node *node);
};
