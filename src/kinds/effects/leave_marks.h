// The Leave Marks kind: tyre marks, tracks in snow, a trail of scorch.
#pragma once

#include "kinds/kind.h"

// Lays marks on the ground under something that moves, for as long as the state is active. They stay afterwards.
class SCLeaveMarksAction : public SCMachineAction {
	SC_KIND(SCLeaveMarksAction, SCMachineAction, .physics = true, .uses_run_mode = false,
			.finishes_as_it_starts = When::ALWAYS)

public:
	/// What _warn_marks has words for.
	enum Problem : int { NO_PART, NOT_3D };

	NodePath node_path;
	double width = 0.25;
	Color colour = Color(0.08f, 0.07f, 0.06f, 0.55f);
	int64_t marks_kept = 400;
	double spacing = 0.3;
	int64_t ground_layers = 1;

	String _summary() const override;
	void _warn_marks(SCMachineBase *m, int index, int which, Node *part);
};
