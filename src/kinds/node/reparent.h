// The kind that moves a node to another parent.
#pragma once

#include "kinds/kind.h"

class SCReparentAction : public SCMachineAction {
	SC_KIND(SCReparentAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER)

public:
	/// What _warn_reparent has words for.
	enum Problem : int { NO_NODE, NO_PARENT, TOP_OF_THE_SCENE, INSIDE_ITSELF };

	NodePath node_path;
	NodePath new_parent_path;
	bool keep_global_transform = true;

	String _summary() const override;
	void _warn_reparent(SCMachineBase *m, int index, int which, Node *node, Node *parent);
};
