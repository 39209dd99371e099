// The Set Collision kind: switches collision off and on, and changes layers and masks.
#pragma once

#include "kinds/kind.h"

class SCSetCollisionAction : public SCMachineAction {
	SC_KIND(SCSetCollisionAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	enum Change : int {
		DISABLE,
		ENABLE,
		ADD_COLLISION_LAYER,
		REMOVE_COLLISION_LAYER,
		ADD_COLLISION_MASK,
		REMOVE_COLLISION_MASK
	};
	/// What _warn_set_collision has words for.
	enum Problem : int { NO_NODE, NO_SHAPE, NO_BODY };

	NodePath node_path;
	Change change = DISABLE;
	int64_t layers = 1;
	double for_seconds = 0;

	/// The layers by their names in the project, or else by their numbers.
	static String layer_list(int64_t bits, bool in_2d);

	String _summary() const override;
	void _warn_set_collision(SCMachineBase *m, int index, int which, Node *node);
};
