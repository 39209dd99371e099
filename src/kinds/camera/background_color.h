// The Set Background Color kind: the colour where nothing else is drawn.
#pragma once

#include "kinds/kind.h"

// Changes the colour behind everything, at once or over time.
class SCSetBackgroundColorAction : public SCMachineAction {
	SC_KIND(SCSetBackgroundColorAction, SCMachineAction, .uses_run_mode = false, .works_after_finishing = When::NEVER,
			.outside_part = "background")

public:
	Color color = Color(0.1f, 0.1f, 0.2f);
	double over_seconds = 0;

	String _summary() const override;
	bool _finishes_as_it_starts() const override;

	void _warn_background(SCMachineBase *m, int index);
};
