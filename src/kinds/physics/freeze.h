// The Freeze kind: holds a rigid body still, or lets it float.
#pragma once

#include "kinds/kind.h"

class SCFreezeAction : public SCMachineAction {
	SC_KIND(SCFreezeAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	enum Change : int { FREEZE, UNFREEZE, GRAVITY_OFF, GRAVITY_ON };
	/// What _warn_freeze has words for.
	enum Problem : int { NO_NODE, NO_RIGID_BODY, GRAVITY_WAS_NOT_OFF };

	NodePath node_path;
	Change change = FREEZE;
	double for_seconds = 0;

	String _summary() const override;
	void _warn_freeze(SCMachineBase *m, int index, int which, Node *node);
};
