// The kinds that find nodes in the scene tree and put them into variables.
#pragma once

#include "kinds/kind.h"

// Finds a node by its name.
class SCFindChildAction : public SCMachineAction {
	SC_KIND(SCFindChildAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER, .needs_every_tick = When::NEVER)

public:
	enum Where : int { THE_WHOLE_SCENE, UNDER_SELF };

	String node_name;
	Where where = THE_WHOLE_SCENE;
	StringName store_in;
	StringName found_event;
	StringName not_found_event;

	String _summary() const override;
	void _warn_find(SCMachineBase *m, int index);
};

class SCGetParentAction : public SCMachineAction {
	SC_KIND(SCGetParentAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	/// What _warn_parent has words for.
	enum Problem : int { NOWHERE_TO_STORE, NO_NODE, DOES_NOT_FIT };

	NodePath node_path;
	StringName store_in;

	String _summary() const override;
	/// now: what the variable holds.
	void _warn_parent(SCMachineBase *m, int index, int which, const Variant &now);
};

// The children of a node: all, one of them, or how many there are.
class SCGetChildrenAction : public SCMachineAction {
	SC_KIND(SCGetChildrenAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	/// What _warn_children has words for.
	enum Problem : int { NOWHERE_TO_STORE, NO_NODE, NO_SUCH_CHILD, DOES_NOT_FIT };

	NodePath node_path;
	StringName store_in;
	StringName store_child_in;
	int64_t index = 0;
	StringName store_count_in;

	String _summary() const override;
	TypedArray<StringName> _optional_names() const override;
	/// now: what the variable holds; value: what it was to hold.
	void _warn_children(SCMachineBase *m, int at, int which, Node *node, int count, const StringName &variable,
			const Variant &now, const Variant &value);
};
