// The node kinds: what is done to any node of the scene.
#pragma once

#include "kinds/kind.h"

// Sets a property of a node, or a value inside one.
class SCSetPropertyAction : public SCMachineAction {
	SC_KIND(SCSetPropertyAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	/// What _warn_set has words for.
	enum Problem : int { NO_NODE, NO_PROPERTY, NUMBER_FOR_COLOR, DID_NOT_TAKE };

	NodePath node_path;
	StringName property;
	Variant value = true;

	/// The types whose every part a single number can fill.
	static TypedArray<int64_t> parts();

	String _summary() const override;
	void _read_variables(SCMachineBase *machine) override;
	void _warn_set(SCMachineBase *m, int index, int which, Node *node, const Variant &now, const Variant &wanted);
};
