// The Get Property kind: reads a property of a node, or a value inside one, into a variable.
#pragma once

#include "kinds/kind.h"

class SCGetPropertyAction : public SCMachineAction {
	SC_KIND(SCGetPropertyAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	/// What _warn_get has words for.
	enum Problem : int { NO_VARIABLE, NO_NODE, NO_PROPERTY };

	NodePath node_path;
	StringName property;
	StringName store_in;

	String _summary() const override;
	void _warn_get(SCMachineBase *m, int index, int which, Node *node);
};
