// The kinds between the game's world and the screen; see the header.
#include "kinds/camera/screen_points.h"

static void warn_of_store(const SCMachineAction *p_action, SCMachineBase *p_machine, int p_index,
		const StringName &p_variable, const Variant &p_now, const Variant &p_value) {
	if (p_machine) {
		const String given = kind_in_words(p_value);
		p_action->complain(p_machine, p_index,
				"%s holds %s, and this gives %s, so it was not changed. Store it in a variable that holds %s.",
				p_variable, kind_in_words(p_now), given, given);
	}
}

// ---- World To Screen ----

void SCWorldToScreenAction::_bind_methods() {
	using K = SCWorldToScreenAction;
	about<K>("Find where on the screen something in the world shows. Use it to put a name, a health bar or a \"!\" "
			 "over a character's head, to start a coin's flight to the score counter from where the coin was, or to "
			 "know whether an enemy is in front of the camera at all. The point goes into a variable, in pixels from "
			 "the top left of the screen, for a Control in your HUD to be moved to. Off Screen Indicator already keeps "
			 "a marker over something, and waits at the edge of the screen when it is out of sight. This is for when "
			 "you want the point itself. In a 3D game, something behind the camera still has a point on the screen, "
			 "mirrored, which means nothing. Store In Front In says whether it is in front.");
	setting<&K::where>(
			choices<K::Where>({{"A_NODE", "A Node"}, {"A_PLACE", "A Place"}}), "What to find on the screen.");
	setting<&K::node_path>("For A Node, the node to find. Leave empty for Self, the node this Machine works on.")
			.shown_for<&K::where>({A_NODE});
	setting<&K::place>(anything(Variant::VECTOR3),
			"For A Place, the place in the world, two numbers in a 2D game, three in a 3D one.")
			.shown_for<&K::where>({A_PLACE});
	setting<&K::store_in>("The variable the point on the screen goes into, in pixels from the top left.");
	setting<&K::store_in_front_in>("The variable told, true or false, whether the thing is in front of the camera. In "
								   "a 2D game it is always true. Empty stores nothing.");
	setting<&K::store_inside_screen_in>("The variable told whether the thing is on the screen now, meaning in front of "
										"the camera and inside the edges of the view. Empty stores nothing.");
	ClassDB::bind_method(D_METHOD("_warn_world_to_screen", "m", "index", "which", "node"), &K::_warn_world_to_screen);
	ClassDB::bind_method(D_METHOD("_warn_store", "m", "index", "variable", "now", "value"), &K::_warn_store);
}

String SCWorldToScreenAction::_summary() const {
	return vformat("%s = where %s is on the screen", store_in, where == A_NODE ? name_in_line(node_path) : said(place));
}

void SCWorldToScreenAction::_warn_world_to_screen(SCMachineBase *m, int index, int which, Node *node) {
	if (!m) {
		return;
	}
	if (which == NO_NODE) {
		complain(m, index, "there is no node to find on the screen. Pick one under Node.");
	} else if (which == HAS_NO_PLACE && node) {
		complain(m, index, "%s is a %s, which has no place in the world. Pick a 2D or 3D node, or a Control.",
				name_of(node), node->get_class());
	} else if (which == NO_CAMERA) {
		complain(m, index,
				"there is no Camera3D showing the game, so nothing in 3D has a place on the screen. Add a Camera3D and "
				"tick Current on it.");
	}
}

void SCWorldToScreenAction::_warn_store(
		SCMachineBase *m, int index, const StringName &variable, const Variant &now, const Variant &value) {
	warn_of_store(this, m, index, variable, now, value);
}

// ---- Screen To World ----

void SCScreenToWorldAction::_bind_methods() {
	using K = SCScreenToWorldAction;
	about<K>(
			"Turn a point on the screen into a place in the game's world, such as where a finger touched, the middle "
			"of the screen a crosshair sits on, or a spot a button stands for. The result is a place other actions can "
			"use, such as Move To, Look At or Instantiate. Mouse Position does this for the mouse pointer, and this "
			"does it for any point. In a 2D game the place is wherever the camera has moved or zoomed to. In a 3D game "
			"a point on the screen is a whole line going away from the camera, so Depth picks the place on that line. "
			"It can be a distance in front of the camera, where it meets flat ground, or the first thing it meets.");
	setting<&K::screen_point>(
			"The point on the screen, in pixels from the top left of the game's view. Read it from a variable to use "
			"where a finger is, or the pointer's Store On Screen In from Mouse Position.");
	setting<&K::store_in>(
			"The variable the place in the world goes into, with two numbers in a 2D game and three in a 3D one.");
	setting<&K::depth>(
			choices<K::Depth>({{"Z_DEPTH", "Z Depth"}, {"GROUND", "Ground"}, {"INTERSECT_RAY", "Intersect Ray"}}),
			"In a 3D game, which place along the line from the camera through the point.")
			.shown_if([](const K &k) { return !shown_on_2d(&k); });
	setting<&K::z_depth>(distance(), "With Z Depth, how far in front of the camera the place is, in metres.")
			.shown_if([](const K &k) { return !shown_on_2d(&k) && k.depth == Z_DEPTH; });
	setting<&K::ground_height>("With Ground or Intersect Ray, how high the flat ground is, in metres.")
			.shown_if([](const K &k) { return !shown_on_2d(&k) && k.depth != Z_DEPTH; });
	setting<&K::layers>(layers_3d(),
			"With Intersect Ray, which layers count as something the line meets. World is walls, ground and anything "
			"you add yourself.")
			.shown_if([](const K &k) { return !shown_on_2d(&k) && k.depth == INTERSECT_RAY; });
	ClassDB::bind_method(D_METHOD("_warn_screen_to_world", "m", "index", "which"), &K::_warn_screen_to_world);
	ClassDB::bind_method(D_METHOD("_warn_store", "m", "index", "variable", "now", "value"), &K::_warn_store);
}

String SCScreenToWorldAction::_summary() const {
	return vformat("%s = the world under %s on the screen", store_in, said(screen_point));
}

void SCScreenToWorldAction::_warn_screen_to_world(SCMachineBase *m, int index, int which) {
	if (!m) {
		return;
	}
	if (which == NO_VARIABLE) {
		complain(m, index, " has no variable to put the place in. Pick one under Store In.");
	} else if (which == MEETS_NOTHING) {
		complain(m, index,
				"the line from the camera through %s never meets the flat ground at height %s, because the camera "
				"looks away from it, so %s is left as it was. Point the camera down at the ground, or pick Z Depth "
				"under Depth.",
				said(screen_point), number(ground_height), store_in);
	}
}

void SCScreenToWorldAction::_warn_store(
		SCMachineBase *m, int index, const StringName &variable, const Variant &now, const Variant &value) {
	warn_of_store(this, m, index, variable, now, value);
}
