// The kinds that work with groups, the named sets that nodes are in.
#pragma once

#include "kinds/kind.h"

// Puts nodes into a group, takes them out, counts or lists them.
class SCGroupAction : public SCMachineAction {
	SC_KIND(SCGroupAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING,
			.needs_every_tick = When::REPEATING)

public:
	enum Change : int { ADD, REMOVE, COUNT, LIST, ADD_CHILDREN, REMOVE_CHILDREN };
	/// What _warn_group has words for.
	enum Problem : int { NO_GROUP, NO_NODE, NOWHERE_TO_COUNT, NOWHERE_TO_LOOK };

	Change change = COUNT;
	StringName group;
	NodePath node_path;
	NodePath only_under_path;
	StringName store_count_in;
	StringName store_list_in;
	StringName empty_event;

	/// Only these two can go on; the others act once.
	static bool reads(int64_t change) { return change == COUNT || change == LIST; }

	String _summary() const override;
	bool _uses_run_mode() const override { return reads(change); }
	void _warn_group(SCMachineBase *m, int index, int which);
};

// Sends one of several events, by the group that a node is in.
class SCGroupSwitchAction : public SCMachineAction {
	SC_KIND(SCGroupSwitchAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	/// What _warn_switch has words for.
	enum Problem : int { NO_GROUPS, NO_NODE, NO_EVENT };

	NodePath node_path;
	TypedArray<StringName> groups;
	TypedArray<StringName> events;
	StringName otherwise_event;
	bool only_when_it_changes = true;

	String _summary() const override;
	/// What is wrong with the two lists, for the editor.
	PackedStringArray case_problems() const;
	/// matched: the place of the group that the node is in.
	void _warn_switch(SCMachineBase *m, int index, int which, Node *node, int64_t matched);
};
