// The Click To Move kind; see the header.
#include "kinds/input/click_to_move.h"

#include <godot_cpp/classes/viewport.hpp>

void SCClickToMoveAction::_bind_methods() {
	using K = SCClickToMoveAction;
	about<K>("Walk where the mouse is clicked, the way a game seen from above or at an angle is played with the mouse. "
			 "Click the ground and the character walks there, hold the button and it follows the pointer, or click an "
			 "enemy and it walks up to it and says when it is close enough to strike. It does not move anything "
			 "itself. It fills in the direction to go, in the same variable that Get Input Vector fills in from the "
			 "keys, and Move Character does the walking. Put it after Get Input Vector in the same state, so that keys "
			 "and clicks work side by side. Pressing a key makes it forget the click. It finds the way around walls "
			 "where there is a navigation mesh, which Bake makes, above the view when a NavigationRegion is selected. "
			 "Without one it walks straight. A TextureRect or ColorRect as the room's background takes the clicks on "
			 "the ground, so set its Mouse Filter to Ignore.");
	setting<&K::button>(
			"The button that is clicked, or held, to walk. Held as the state begins, it counts as a click. After a "
			"line that a click ends, let a short Wait come first.");
	setting<&K::store_in>(
			"The direction variable Move Character reads, the same one Get Input Vector fills in from the keys.");
	setting<&K::targets>(layers_3d(),
			"What can be clicked on to walk up to, such as Enemies, picked by layer. Not the ground beneath it.");
	setting<&K::store_target_in>(
			"Store what was clicked on in this variable, so the state that strikes it knows what to aim at. Empty "
			"stores nothing.");
	setting<&K::reach>(SC::distance(),
			"How close to what was clicked on it walks before it stops and sends In Reach Event, such as the reach of "
			"a sword. Pixels in 2D, metres in 3D.");
	setting<&K::in_reach_event>("The event sent once when what was clicked on is within reach. Empty sends nothing.");
	setting<&K::uses>(layers_3d(),
			"What can be clicked on to walk up to and use rather than strike, such as a chest, a lever or a door, "
			"picked by layer. For a window or a clock high on a wall, put the node on the floor, and only its picture "
			"and its shape up there.");
	setting<&K::used_event>(
			"The event sent to what was clicked on to be used, once it is within reach. A Chest opens on USED, for "
			"example.")
			.shown_if([](const K &k) { return k.uses != 0; });
	setting<&K::stop_within>(
			SC::distance(), "How close to a spot on the ground counts as there. Pixels in 2D, metres in 3D.");
	setting<&K::arrived_event>("The event sent when it gets to a spot on the ground. Empty sends nothing.");
	ClassDB::bind_static_method("SCClickToMoveAction", D_METHOD("_over_the_screen", "m"), &K::_over_the_screen);
	ClassDB::bind_method(D_METHOD("_warn_click", "m", "index", "body"), &K::_warn_click);
	ClassDB::bind_method(D_METHOD("_warn_background", "m", "index", "background"), &K::_warn_background);
	ClassDB::bind_method(D_METHOD("_warn_reach", "m", "index", "thing"), &K::_warn_reach);
}

String SCClickToMoveAction::_summary() const {
	String also;
	if (targets) {
		also = vformat(", clicking something walks up to it (%s)", in_reach_event);
	}
	if (uses) {
		also += vformat(", clicking something to use walks up and uses it (%s)", used_event);
	}
	return vformat("%s = the way to where %s is clicked%s", store_in, button, also);
}

TypedArray<StringName> SCClickToMoveAction::_optional_names() const {
	TypedArray<StringName> names;
	for (const char *name : {"store_target_in", "in_reach_event", "arrived_event", "used_event"}) {
		names.push_back(StringName(name));
	}
	return names;
}

bool SCClickToMoveAction::_over_the_screen(SCMachineBase *m) {
	return m && (bool)sc_native_helper(SC_NAME("pointer_over_ui"), Array::make(m->get_viewport()));
}

void SCClickToMoveAction::_warn_click(SCMachineBase *m, int index, Node *body) {
	complain(m, index, " needs a 2D or 3D character to walk, and %s is neither.",
			body ? name_of(body) : String("nothing"));
}

void SCClickToMoveAction::_warn_background(SCMachineBase *m, int index, Node *background) {
	complain(m, index,
			"%s takes the clicks on the ground. If it is the background, set its Mouse Filter to Ignore, under Mouse "
			"in the inspector.",
			name_of(background));
}

void SCClickToMoveAction::_warn_reach(SCMachineBase *m, int index, Node *thing) {
	complain(m, index,
			"nobody gets near enough to %s to use it. Put the node on the floor, and only its picture and its shape "
			"where they are seen, or raise Reach.",
			name_of(thing));
}
