// The Recoil kind: kicks a first-person view up as a gun fires.
#pragma once

#include "kinds/kind.h"

// Tilts a view up and lets most of that come back.
class SCRecoilAction : public SCMachineAction {
	SC_KIND(SCRecoilAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER, .needs_every_tick = When::NEVER)

public:
	/// What _warn_recoil has words for.
	enum Problem : int { NO_NODE, NO_CAMERA_ON_BODY };

	NodePath node_path;
	double climb = 0.8;
	double sideways = 0.3;
	double kick_seconds = 0.04;
	double settle_seconds = 0.18;
	double comes_back = 0.85;

	String _summary() const override;
	void _warn_recoil(SCMachineBase *m, int index, int which, Node *node);
};
