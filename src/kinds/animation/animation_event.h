// The Animation Event kind: sends an event at a moment in an animation.
#pragma once

#include "kinds/kind.h"

class SCAnimationEventAction : public SCMachineAction {
	SC_KIND(SCAnimationEventAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	enum Measure : int { SECONDS, FRAMES };
	/// What _warn_moment has words for.
	enum Problem : int { NO_EVENT, NO_PLAYER, COUNTS_IN_SECONDS, COUNTS_IN_FRAMES, A_TREE_PLAYS_IT };

	NodePath player_path;
	StringName animation_name;
	Measure measured_in = SECONDS;
	double at = 0;
	StringName event_name;

	String _summary() const override;
	void _warn_moment(SCMachineBase *m, int index, int which, Node *node);
};
