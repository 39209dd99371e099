// The Set Body Properties kind: how heavy, slippery or bouncy a body is.
#pragma once

#include "kinds/kind.h"

class SCSetBodyPropertiesAction : public SCMachineAction {
	SC_KIND(SCSetBodyPropertiesAction, SCMachineAction, .physics = true, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	enum Property : int { MASS, LINEAR_DAMP, ANGULAR_DAMP, BOUNCE, FRICTION, LOCK_ROTATION };
	/// What _warn_body_properties has words for.
	enum Problem : int { NO_BODY, NO_MATERIAL, NO_RIGID_BODY, NO_WEIGHT };

	NodePath node_path;
	Property property = MASS;
	double value = 1;
	bool lock_rotation = true;

	String _summary() const override;
	void _warn_body_properties(SCMachineBase *m, int index, int which, Node *body);
};
