// The kinds that find nodes in the scene tree; see the header.
#include "kinds/node/finding.h"

#include "common/names.h"

// ---- Find Child ----

void SCFindChildAction::_bind_methods() {
	using K = SCFindChildAction;
	about<K>("Find a node by its name and put it in a variable, so other actions can work on it. It might be the "
			 "player, the exit door or a boss that was spawned. A name with a * in it matches many, such as Enemy*, "
			 "and the first found is taken.");
	setting<&K::node_name>("The node's name, as it is shown in the Scene dock. A * stands for any letters.");
	setting<&K::where>(choices<K::Where>({{"THE_WHOLE_SCENE", "The Whole Scene"}, {"UNDER_SELF", "Under Self"}}),
			"Where to look.");
	setting<&K::store_in>("The variable the node goes into.");
	setting<&K::found_event>("Sent when a node of that name was found.");
	setting<&K::not_found_event>("Sent when none was found. The variable is emptied.");
	ClassDB::bind_method(D_METHOD("_warn_find", "m", "index"), &K::_warn_find);
}

String SCFindChildAction::_summary() const {
	return vformat("%s = the node called %s", store_in, node_name.strip_edges().is_empty() ? not_picked() : node_name);
}

void SCFindChildAction::_warn_find(SCMachineBase *m, int index) {
	complain(m, index, " has no name to look for, so nothing is found. Type the node's name under Node Name.");
}

// ---- Get Parent ----

void SCGetParentAction::_bind_methods() {
	using K = SCGetParentAction;
	about<K>("Put the node a node sits directly under, its parent, into a Node variable. That might be the enemy a "
			 "hurtbox belongs to, the shelf an item was put on, the hand that is carrying a crate right now, or the "
			 "room a lamp is in. Other actions can then work on that node through the variable.");
	setting<&K::node_path>("The node whose parent is wanted. Leave empty for Self, the node this Machine works on.");
	setting<&K::store_in>("The Node variable the parent goes into.");
	ClassDB::bind_method(D_METHOD("_warn_parent", "m", "index", "which", "now"), &K::_warn_parent);
}

String SCGetParentAction::_summary() const {
	return vformat("%s = the parent of %s", store_in, name_in_line(node_path, "Self"));
}

void SCGetParentAction::_warn_parent(SCMachineBase *m, int index, int which, const Variant &now) {
	if (which == NOWHERE_TO_STORE) {
		complain(m, index, " has no variable to put the parent in. Pick one under Store In.");
	} else if (which == NO_NODE) {
		complain(m, index, "there is no node here to find the parent of. Pick one under Node.");
	} else if (which == DOES_NOT_FIT) {
		complain(m, index, "%s holds %s, and a parent is a Node, so it was not changed. Store it in a Node variable.",
				store_in, kind_in_words(now));
	}
}

// ---- Get Children ----

void SCGetChildrenAction::_bind_methods() {
	using K = SCGetChildrenAction;
	about<K>("Look at the nodes directly under a node, its children. Get all of them as a list, one of them by its "
			 "place, or how many there are. The markers under a Waypoints node for a patrol to walk, the enemies left "
			 "under a Wave node, the first item on a shelf, the cards in a hand. Only the nodes one step down count, "
			 "but for machines, in the order the Scene dock lists them, the first being 0. For Each then works through "
			 "the list one child at a time, and a Check on the count can tell when a wave is cleared.");
	setting<&K::node_path>(
			"The node whose children are looked at. Leave empty for Self, the node this Machine works on.");
	setting<&K::store_in>(
			"The Array variable every child goes into, as a list in the Scene dock's order. Empty keeps nothing.");
	setting<&K::store_child_in>("The Node variable the child at Index goes into. Empty keeps nothing.");
	setting<&K::index>(
			"Which child goes into Store Child In, counting from 0 for the first. A number below 0 counts from the "
			"end, so -1 is the last.")
			.shown_if([](const K &k) { return !k.store_child_in.is_empty(); });
	setting<&K::store_count_in>("The int variable how many children there are goes into. Empty keeps nothing.");
	ClassDB::bind_method(D_METHOD("_warn_children", "m", "at", "which", "node", "count", "variable", "now", "value"),
			&K::_warn_children);
}

String SCGetChildrenAction::_summary() const {
	const String node = name_in_line(node_path, "Self");
	PackedStringArray parts;
	if (!store_in.is_empty()) {
		parts.push_back(vformat("%s = the children of %s", store_in, node));
	}
	if (!store_child_in.is_empty()) {
		parts.push_back(vformat("%s = child %d of %s", store_child_in, index, node));
	}
	if (!store_count_in.is_empty()) {
		parts.push_back(vformat("%s = how many children %s has", store_count_in, node));
	}
	return parts.is_empty() ? vformat("Get the children of %s %s", node, not_picked()) : String(", ").join(parts);
}

TypedArray<StringName> SCGetChildrenAction::_optional_names() const {
	return Array::make(SC_NAME("store_in"), SC_NAME("store_child_in"), SC_NAME("store_count_in"));
}

void SCGetChildrenAction::_warn_children(SCMachineBase *m, int at, int which, Node *node, int count,
		const StringName &variable, const Variant &now, const Variant &value) {
	if (which == NOWHERE_TO_STORE) {
		complain(m, at,
				" has no variable to put anything in. Pick one under Store In, Store Child In or Store Count In.");
	} else if (which == NO_NODE) {
		complain(m, at, "there is no node here to look under. Pick one under Node.");
	} else if (which == NO_SUCH_CHILD && node) {
		complain(m, at, "%s has %d children, counted from 0, so there is no child %d. %s is emptied.", name_of(node),
				count, index, variable);
	} else if (which == DOES_NOT_FIT) {
		complain(m, at, "%s holds %s, and this is %s, so it was not changed. Store it in a variable of that kind.",
				variable, kind_in_words(now), kind_in_words(value));
	}
}
