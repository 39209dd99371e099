// The Queue Free kind: removes nodes from the game.
#pragma once

#include "kinds/kind.h"

// Removes a node, or all nodes of a group, now or later.
class SCQueueFreeAction : public SCMachineAction {
	SC_KIND(SCQueueFreeAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	NodePath node_path;
	StringName group;
	double delay = 0;

	String _summary() const override;
	void _warn_destroy(SCMachineBase *m, int index);
};
