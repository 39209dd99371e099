// The kinds that use the level's navigation mesh; see the header.
#include "kinds/navmesh/navigate.h"

#include "kinds/steering.h"

// ---- Navigate To ----

void SCNavigateToAction::_bind_methods() {
	using K = SCNavigateToAction;
	about<K>("Walk to somewhere along the navigation mesh, finding a way round walls. It suits anything that has to "
			 "find its way, such as an enemy coming for the player across a room with furniture in it, or a villager "
			 "crossing a town. It needs a NavigationAgent under the thing that moves and a navigation mesh in the "
			 "level. Add a NavigationAgent to what moves. Put the level below a NavigationRegion (in 2D, draw an "
			 "outline round it), select the region, and press Bake above the view, again after moving a wall. Move "
			 "Character walks in a straight line and knows nothing about walls. This asks the agent for the next "
			 "corner of the path and walks towards that. Of a crowd that goes to one place, only the first gets there. "
			 "Raise Target Desired Distance on their agents until all have room within it. On stairs, set its Path "
			 "Desired Distance to 0.5.");
	setting<&K::body_path>("The body to move. Leave empty for Self, the node this Machine works on.");
	setting<&K::agent_path>("The navigation agent to ask. Empty looks for one under the body.");
	setting<&K::to>(anything(Variant::VECTOR3), "Where to go. Two numbers in a 2D game, three in a 3D one.");
	setting<&K::to_variable>("Read the place to go from this variable instead.");
	setting<&K::to_node_path>(
			"Go to where this node is, and keep following it as it moves. It wins over the place above.");
	setting<&K::to_node_variable>(
			"Follow the node held in this variable instead, so a machine can change who it is chasing. Once that node "
			"is gone, the body stands still: a Check beside it, with a Node condition, leads on.");
	setting<&K::speed>(SC::distance(), "How fast it walks, in metres per second in 3D or pixels per second in 2D.");
	setting<&K::speed_variable>("Read the speed from this variable instead.");
	steering_settings<K>("Turn the body to face the way it is walking.",
			"Pulled down by gravity on the way. In 2D, a body then goes only left and right. Turn it off for a "
			"top-down game.");
	setting<&K::finish_on_arrival>(
			"Finish when it arrives, so a transition on FINISHED carries on from there. Off keeps walking until the "
			"state is left.");
	setting<&K::arrived_event>(
			"Event sent the moment it arrives, and again each time it catches up with a node it follows. Empty sends "
			"nothing.");
	setting<&K::no_path_event>(
			"Event sent when there is no path to where it was told to go, because the place is off the mesh or walled "
			"off. It is sent once the place has been out of reach for a quarter of a second, so a level still being "
			"loaded does not count. A building that is baked into the mesh is off it, too. Leave this empty for who "
			"should walk up to its wall.");
	ClassDB::bind_method(D_METHOD("_warn", "m", "index", "which", "body"), &K::_warn, DEFVAL((Object *)nullptr));
}

String SCNavigateToAction::_summary() const {
	const String there = to_node_path.is_empty() ? said(to) : name_in_line(to_node_path, "");
	return vformat("Find a way to %s", to_node_variable.is_empty() ? there : String(to_node_variable));
}

String SCNavigateToAction::_holds_its_state() const {
	return finish_on_arrival ? "" : "Tick Finish On Arrival, or move on with an event sent after a Delay";
}

void SCNavigateToAction::_warn(SCMachineBase *m, int index, int which, Node *body) {
	const auto warn = [&](const String &problem) { complain(m, index, "%s", problem); };
	if (which == NO_BODY) {
		warn("there is no body at Body to walk. Pick one, or leave it empty for Self.");
	} else if (which == NO_AGENT_THERE && body) {
		warn(vformat("Agent does not point at a NavigationAgent2D or NavigationAgent3D, so it cannot find a way. Pick "
					 "the agent, or leave Agent empty to use the one under %s.",
				name_of(body)));
	} else if (which == NO_AGENT_BELOW && body) {
		warn(vformat("%s has no NavigationAgent2D or NavigationAgent3D under it to find the way, so it does not move. "
					 "Add one under it, or pick one under Agent.",
				name_of(body)));
	} else if (which == NOWHERE_TO_GO) {
		const bool is_by_place = to_node_path.is_empty() && !to_variable.is_empty();
		const String source = !to_node_variable.is_empty() ? vformat("To Node Variable %s", to_node_variable)
				: is_by_place							   ? vformat("To Variable %s", to_variable)
														   : String("To Node");
		warn(vformat("%s holds no node to go to (it may have been removed), so it stands still.", source));
	}
}

// ---- Get Navigation Point ----

void SCGetNavigationPointAction::_bind_methods() {
	using K = SCGetNavigationPointAction;
	about<K>("Pick a place on the navigation mesh and put it in a variable. It can be somewhere random to wander to, "
			 "or the nearest spot that can actually be stood on. Feed the answer to Navigate To and you have a "
			 "wandering guard in two actions. It works from the navigation mesh in the level, which Bake makes, above "
			 "the view when a NavigationRegion is selected.");
	setting<&K::pick>(
			choices<K::Pick>({{"SOMEWHERE_RANDOM", "Somewhere Random"}, {"THE_NEAREST_SPOT", "The Nearest Spot"}}),
			"What to pick.");
	setting<&K::from_path>(
			"The node whose navigation map to use, and where to measure from. Leave empty for Self, the node this "
			"Machine works on.");
	setting<&K::within>(SC::distance(), "How far away it may be, in metres in 3D or pixels in 2D.");
	setting<&K::within_variable>("Read the distance from this variable instead.");
	setting<&K::near>(anything(Variant::VECTOR3),
			"Look near this place instead of near the node above. It is the spot nearest it for The Nearest Spot, and "
			"the middle of the circle for Somewhere Random. Left at (0, 0, 0) it counts as not given, and the node "
			"above is used.");
	setting<&K::near_variable>("Read the place to look near from this variable instead.");
	setting<&K::store_in>("The variable the place goes into. Point Navigate To at the same name.");
	setting<&K::nothing_event>(
			"Event sent when there was no usable point, because the level has no navigation mesh, or none taken in "
			"yet. Nothing is stored then.");
	ClassDB::bind_method(D_METHOD("_warn", "m", "index", "which", "from"), &K::_warn, DEFVAL((Object *)nullptr));
}

String SCGetNavigationPointAction::_summary() const {
	return pick == THE_NEAREST_SPOT ? vformat("%s = the nearest spot it can stand", store_in)
									: vformat("%s = somewhere within %s", store_in, number(within));
}

void SCGetNavigationPointAction::_warn(SCMachineBase *m, int index, int which, Node *from) {
	if (which == NO_VARIABLE) {
		complain(m, index, "Store In is empty, so the place it picks has nowhere to go. Name a variable there.");
	} else if (which == NO_MAP) {
		const String reason = from
				? vformat("%s is a %s, which has no place in the world", name_of(from), from->get_class())
				: String("there is no node at From");
		complain(m, index,
				"%s, so there is no navigation map to pick from. Pick a 2D or 3D node under From, or leave it empty "
				"for Self.",
				reason);
	}
}
