// The conditions about how far things are from each other; see the header.
#include "kinds/conditions/distance.h"

// ---- Distance ----

void SCDistanceCondition::_bind_methods() {
	using K = SCDistanceCondition;
	about<K>("True when another node, or the nearest member of a group, is within a distance of the node the Machine "
			 "works on. A Control, as in a menu, is infinitely far away: compare its position with Expression.");
	setting<&K::to_node_path>("Node to measure to. Empty uses the nearest member of the group below.");
	setting<&K::group>("The group to measure to when no node is given, such as player. The nearest one in it "
					   "counts." SC_JOIN_GROUP);
	setting<&K::distance>(SC::distance(), "How close counts, in metres in a 3D game or pixels in a 2D one.");
	setting<&K::ignore_height>(
			"Measure along the ground in a 3D game, so a floor above does not count as far away. A 2D game ignores "
			"this.");
	setting<&K::store_in>(
			"Store the node found in this variable. When none is found it keeps the last one, so the last one near is "
			"still known. Empty stores nothing.");
	ClassDB::bind_method(D_METHOD("_warn_distance", "m", "_which", "origin"), &K::_warn_distance);
}

String SCDistanceCondition::_summary() const {
	return vformat("%s within %s", name_in_line(to_node_path, group), number(distance));
}

void SCDistanceCondition::_warn_distance(SCMachineBase *m, int which, Node *origin) {
	if (origin) {
		say_warning(
				vformat("Distance on %s: %s is a %s, which has no place in the world, so nothing is ever near it. Put "
						"the Machine on a 2D or 3D node.",
						name_of(m), origin->get_name(), origin->get_class()));
	}
}

// ---- In Range ----

void SCInRangeCondition::_bind_methods() {
	using K = SCInRangeCondition;
	about<K>(
			"How near the character is to what it is dealing with. Start attacking when close enough, back off when "
			"too close, or give up when something gets far enough away. Unlike the Distance condition, this asks about "
			"the Perception node's target, not a node you name. The same template works whoever it is chasing.");
	setting<&K::body_path>("The character. Leave empty for Self, the node this Machine works on.");
	setting<&K::target_variable>("Ask about whatever is in this variable instead of what the Perception node found.");
	setting<&K::closer_than>(SC::distance(),
			"True when it is at least this close, in metres in a 3D game or pixels in a 2D one. Zero means no near "
			"limit.");
	setting<&K::closer_than_variable>("Read the near limit from this variable instead.");
	setting<&K::but_further_than>(SC::distance(),
			"Also require it to be at least this far away, for a band between two distances, such as \"close, but not "
			"on top of me\". Zero means no far limit.");
	setting<&K::store_distance_in>("Store how far away it actually is.");
}

String SCInRangeCondition::_summary() const {
	return but_further_than > 0 ? vformat("Between %s and %s away", number(but_further_than), number(closer_than))
								: vformat("Within %s", number(closer_than));
}
