// The kinds that turn a place in a node's own space into one in the world, and back.
#pragma once

#include "kinds/kind.h"

// From the node's own space to the world.
class SCToGlobalAction : public SCMachineAction {
	SC_KIND(SCToGlobalAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	/// What _warn_global has words for.
	enum Problem : int { NO_SPACE, NOT_STORED };

	NodePath node_path;
	Variant local_point = Vector3();
	StringName store_in;

	String _summary() const override;
	void _warn_global(SCMachineBase *m, int index, int which, Node *node);
};

// From the world to the node's own space.
class SCToLocalAction : public SCMachineAction {
	SC_KIND(SCToLocalAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	/// What _warn_local has words for.
	enum Problem : int { NO_SPACE, FLAT, NOT_STORED };

	NodePath node_path;
	Variant global_point = Vector3();
	StringName store_in;

	String _summary() const override;
	void _warn_local(SCMachineBase *m, int index, int which, Node *node);
};
