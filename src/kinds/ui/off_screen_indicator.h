// The Off Screen Indicator kind: keeps a marker on the screen for something in the game's world.
#pragma once

#include "kinds/kind.h"

class SCOffScreenIndicatorAction : public SCMachineAction {
	SC_KIND(SCOffScreenIndicatorAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	/// What _warn_marker has words for.
	enum Problem : int { NOT_A_CONTROL, NO_MARKER, NO_TARGET_PICKED, NO_TARGET };

	NodePath marker_path;
	NodePath target_path;
	double lift = 40.0;
	double edge_margin = 32.0;
	bool point_when_off_screen = true;
	bool only_when_off_screen = false;
	bool around_the_middle = false;
	double radius = 180.0;

	String _summary() const override;
	void _warn_marker(SCMachineBase *m, int index, int which, Node *node);
};
