// The node kinds: what is done to any node of the scene.
#pragma once

#include "../sc_kind.h"
#include "../sc_machine_base.h"
#include "../sc_words.h"

// Sets a property of a node, or a value inside one.
class SCSetPropertyAction : public SCMachineAction {
	SC_KIND(SCSetPropertyAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	NodePath node_path;
	StringName property;
	Variant value = true;

	/// The types whose every part a single number can fill.
	static TypedArray<int64_t> parts();

	String _summary() const override;
	void _read_variables(SCMachineBase *machine) override;
	void _warn_set(SCMachineBase *m, int index, int which, Node *node, const Variant &now, const Variant &wanted);
};
