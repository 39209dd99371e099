// The kinds that work with groups; see the header.
#include "kinds/node/groups.h"

#include "kinds/cases.h"

// ---- Group ----

void SCGroupAction::_bind_methods() {
	using K = SCGroupAction;
	about<K>("Work with a group, the way Godot sorts nodes into named sets. Put something in one or take it out, count "
			 "how many are in it, or make a list of them for For Each. Enemies still standing, coins left to collect, "
			 "doors that are open. Add Children puts every node straight under another in the group in one go, the way "
			 "Godot's add_to_group would be called on each child, such as the enemies of a wave or the lamps of a "
			 "room. Remove Children takes them all out again.");
	setting<&K::change>(choices<K::Change>({{"ADD", "Add"}, {"REMOVE", "Remove"}, {"COUNT", "Count"}, {"LIST", "List"},
								{"ADD_CHILDREN", "Add Children"}, {"REMOVE_CHILDREN", "Remove Children"}}),
			"What to do.");
	setting<&K::group>("The group to work with, such as coins. Add and Remove put a node into it, or take it out. Add "
					   "Children and Remove Children do that to every child of a node." SC_JOIN_GROUP);
	setting<&K::node_path>("The node put in or taken out, for Add and Remove. For Add Children and Remove Children, it "
						   "is the node whose children are. Leave empty for Self, the node this Machine works on.")
			.shown_if([](const K &k) { return !reads(k.change); });
	setting<&K::only_under_path>("Count or list only the ones inside this node, such as the enemies in this room, not "
								 "every enemy in the game. Leave empty for the whole game.")
			.shown_for<&K::change>({COUNT, LIST});
	setting<&K::store_count_in>("The variable the count goes into, for Count.").shown_for<&K::change>({COUNT});
	setting<&K::store_list_in>("The variable the list goes into, for List.").shown_for<&K::change>({LIST});
	setting<&K::empty_event>("Sent after counting when nobody is left in the group, as when the last enemy is defeated "
							 "or the last coin collected.")
			.shown_for<&K::change>({COUNT});
	ClassDB::bind_method(D_METHOD("_warn_group", "m", "index", "which"), &K::_warn_group);
}

String SCGroupAction::_summary() const {
	const String named = name_or_pick_one(group);
	const String node = name_in_line(node_path, "Self");
	const int64_t names = only_under_path.get_name_count();
	const String inside = names ? vformat(" inside %s", only_under_path.get_name(names - 1)) : String();
	switch (change) {
		case ADD: return vformat("Put in %s", named);
		case REMOVE: return vformat("Take out of %s", named);
		case LIST: return vformat("%s = everyone in %s%s", store_list_in, named, inside);
		case ADD_CHILDREN: return vformat("Put the children of %s in %s", node, named);
		case REMOVE_CHILDREN: return vformat("Take the children of %s out of %s", node, named);
		default: return vformat("%s = how many in %s%s", store_count_in, named, inside);
	}
}

void SCGroupAction::_warn_group(SCMachineBase *m, int index, int which) {
	if (which == NO_GROUP) {
		complain(m, index, " has no group named, so there is nothing for it to do.");
	} else if (which == NO_NODE) {
		const bool puts_in = change == ADD || change == ADD_CHILDREN;
		const char *words = change == ADD || change == REMOVE
				? "there is no node here to %s. Pick one under Node."
				: "there is no node here whose children to %s. Pick one under Node.";
		complain(m, index, words, vformat(puts_in ? "put in %s" : "take out of %s", group));
	} else if (which == NOWHERE_TO_COUNT) {
		complain(m, index,
				"the node named in Only Under was not found, so there is nowhere to count in and nothing is counted.");
	} else if (which == NOWHERE_TO_LOOK) {
		complain(m, index,
				"the node named in Only Under was not found, so there is nowhere to look and no list is made.");
	}
}

// ---- Group Switch ----

void SCGroupSwitchAction::_bind_methods() {
	using K = SCGroupSwitchAction;
	about<K>("Send one of several events, picked by which group a node is in. A bullet that hit something can send "
			 "HIT_ENEMY for an enemy, HIT_WALL for a wall and HIT_GLASS for a window, and a pickup can send one event "
			 "for a coin and another for a key. One action in place of a Check for every group. The groups are looked "
			 "at in order, and the first one the node is in sends its event. When it is in none of them, Otherwise "
			 "does. Switch does the same for what a variable holds.");
	setting<&K::node_path>("The node whose groups are looked at. Leave empty for Self, the node this Machine works on. "
						   "Use Node Path Variable to look at the node in a variable, such as what a Raycast hit.");
	setting<&K::groups>(list_of(Variant::STRING_NAME),
			"The groups to look for, one per case, in order. The first one the node is in wins." SC_JOIN_GROUP);
	setting<&K::events>(list_of(Variant::STRING_NAME), "The event each group sends, in the same order as the groups.");
	setting<&K::otherwise_event>(
			"Sent when the node is in none of the groups, or there is no node. Empty sends nothing.");
	setting<&K::only_when_it_changes>("While it runs every frame, send an event only when the group that matches "
									  "changes, not every frame it stays the same. Groups with the same event count as "
									  "one.")
			.shown_if(&K::repeats);
	ClassDB::bind_method(D_METHOD("_warn_switch", "m", "index", "which", "node", "matched"), &K::_warn_switch);
	ClassDB::bind_method(D_METHOD("case_problems"), &K::case_problems);
}

String SCGroupSwitchAction::_summary() const {
	const String line = cases_in_line(groups, events, otherwise_event);
	return vformat("Switch on the groups of %s: %s", name_in_line(node_path, "Self"),
			line.is_empty() ? String("no groups yet") : line);
}

PackedStringArray SCGroupSwitchAction::case_problems() const {
	PackedStringArray problems;
	add_count_problem(problems, groups, events, "group");
	for (int64_t i = 0; i < groups.size(); i++) {
		if (String(groups[i]).strip_edges().is_empty()) {
			problems.push_back("one of its groups is empty, so it never matches");
		} else if (groups.find(groups[i]) < i) {
			problems.push_back(vformat("%s is listed twice, so the second one is never reached", groups[i]));
		}
	}
	return problems;
}

void SCGroupSwitchAction::_warn_switch(SCMachineBase *m, int index, int which, Node *node, int64_t matched) {
	const int64_t place = matched < 0 ? matched + groups.size() : matched;
	if (which == NO_GROUPS) {
		complain(m, index,
				" has no groups to look for, so it can only send Otherwise. Add a group and the event it sends.");
	} else if (which == NO_NODE) {
		complain(m, index, "there is no node here to look at, so Otherwise is sent. Pick one under Node.");
	} else if (which == NO_EVENT && node && place >= 0 && place < groups.size()) {
		complain(m, index, "%s is in %s, which has no event beside it, so nothing is sent. Give each group its event.",
				name_of(node), groups[place]);
	}
}
