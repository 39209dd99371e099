// The condition about ways over the navigation mesh; see the header.
#include "kinds/conditions/navigation.h"

void SCNavigationReachableCondition::_bind_methods() {
	using K = SCNavigationReachableCondition;
	about<K>("Can it actually get there? True when a path across the navigation mesh exists to the place or the node "
			 "asked about. Tick Invert for \"there is no way through\". A machine can then give up and do something "
			 "else, and not walk into a wall for ever.");
	setting<&K::agent_path>("The navigation agent to ask. Leave empty to look for one under Self.");
	setting<&K::to>(anything(Variant::VECTOR3),
			"Where to ask about. Two numbers in a 2D game, three in a 3D one. Left at (0, 0, 0) it counts as no place "
			"picked. For the very middle of the level, put a Marker there and pick it below.");
	setting<&K::to_variable>("Read the place from this variable instead.");
	setting<&K::to_node_path>("Ask about where this node is. It wins over the place above.");
	setting<&K::to_node_variable>("Ask about the node held in this variable instead.");
	setting<&K::it_has_arrived>(
			"Answer whether it has arrived, not whether it could. Use it to leave a state when the walk is done.");
	ClassDB::bind_method(D_METHOD("_warn_navigation_reachable", "m", "which"), &K::_warn_navigation_reachable);
}

String SCNavigationReachableCondition::_summary() const {
	return it_has_arrived ? "It has arrived" : "There is a way there";
}

void SCNavigationReachableCondition::_warn_navigation_reachable(SCMachineBase *m, int which) {
	if (which == NO_AGENT) {
		const Node *target = machine_target(m);
		say_warning(vformat("Navigation Reachable on %s: there is no NavigationAgent2D or NavigationAgent3D to ask, so "
							"the answer is no. Add one under %s, or pick one under Agent.",
				name_of(m), target ? name_of(target) : String("Self")));
	} else if (which == NO_NODE) {
		const String source =
				to_node_variable.is_empty() ? String("To Node") : vformat("To Node Variable %s", to_node_variable);
		say_warning(vformat("Navigation Reachable on %s: %s holds no node to ask about (it may have been removed), so "
							"the answer is no.",
				name_of(m), source));
	} else {
		say_warning(vformat("Navigation Reachable on %s has nowhere to ask about. Fill in To, or point To Node at "
							"something.",
				name_of(m)));
	}
}
