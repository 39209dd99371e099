// The conditions about where a node stands in the scene tree.
#pragma once

#include "kinds/kind.h"

class SCHasChildOfTypeCondition : public SCMachineCondition {
	SC_CONDITION(SCHasChildOfTypeCondition)

public:
	/// What _warn_has_child_of_type has words for.
	enum Problem : int { NO_NODE, NO_TYPE, NO_SUCH_CLASS };

	NodePath node_path;
	StringName type;
	bool recursive = true;

	String _summary() const override;
	void _warn_has_child_of_type(SCMachineBase *m, int which);
};
