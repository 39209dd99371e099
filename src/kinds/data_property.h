// The Get Property kind: reads a property of a node, or a value inside one, into a variable.
#pragma once

#include "../sc_kind.h"

class SCGetPropertyAction : public SCMachineAction {
	SC_KIND(SCGetPropertyAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	NodePath node_path;
	StringName property;
	StringName store_in;

	String _summary() const override;
	void _warn_get(SCMachineBase *m, int index, int which, Node *node);
};
