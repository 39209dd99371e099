// The mouse kinds; see the header.
#include "kinds/input/mouse.h"

#include <godot_cpp/core/math.hpp>

// ---- Mouse Position ----

void SCMousePositionAction::_bind_methods() {
	using K = SCMousePositionAction;
	about<K>("Put where the mouse pointer is into a variable, as a place in the game's world that other actions can "
			 "use, such as Move To, Look At or Spawn. Works in 2D and in 3D. In a 3D game it is the spot on whatever "
			 "is under the pointer, or on flat ground where nothing is. It can also store the place on the screen and "
			 "how far the wheel turned.");
	setting<&K::store_in>(
			"The variable the place in the world goes into, with two numbers in a 2D game and three in a 3D one.");
	setting<&K::store_on_screen_in>(
			"The variable the place on the screen goes into, in pixels from the top left. Empty stores nothing.");
	setting<&K::store_wheel_in>(
			"Store how far the wheel turned this frame in this variable, in clicks. Up or away from you is positive, "
			"down or towards you negative, and it is 0 while the wheel is still. A trackpad gives parts of a click. "
			"Empty stores nothing.");
	setting<&K::ground_height>(
			"In a 3D game, how high the flat ground is that the pointer lands on where nothing is under it, in "
			"metres.");
	setting<&K::layers>(layers_3d(),
			"In a 3D game, which layers count as something under the pointer. World is walls, ground and anything you "
			"add yourself.");
}

String SCMousePositionAction::_summary() const { return vformat("%s = where the mouse points", store_in); }

// ---- Mouse Motion ----

void SCMouseMotionAction::_bind_methods() {
	using K = SCMouseMotionAction;
	about<K>("Put how far the mouse moved this moment into a variable, to turn a turret, steer a ship, spin a dial or "
			 "aim a bow where Mouse Look, which only turns a first-person view, is not the right fit. Right and down "
			 "are positive, and it is 0, 0 while the mouse is still. It works as well with the mouse hidden and held "
			 "in the window by Set Mouse Mode, where the pointer never moves. Mouse Position is the one for where the "
			 "pointer is. To move a 2D camera with the finger, take the difference of two Mouse Positions.");
	setting<&K::store_in>("The variable the movement goes into, as two numbers, across and down.");
	setting<&K::sensitivity>(
			"How much each pixel the mouse moves counts for. 1 gives pixels and 0.1 a tenth, for a slower turn. A "
			"negative number turns it the other way.");
	setting<&K::invert_up_and_down>(
			"Moving the mouse up gives a positive number, as some players prefer for aiming. Normally it is negative.");
	ClassDB::bind_method(D_METHOD("_warn_motion", "m", "index", "variable", "now", "value"), &K::_warn_motion);
}

String SCMouseMotionAction::_summary() const {
	return vformat("%s = how far the mouse moved%s", store_in,
			Math::is_equal_approx(sensitivity, 1) ? String() : " times " + number(sensitivity));
}

void SCMouseMotionAction::_warn_motion(
		SCMachineBase *m, int index, const StringName &variable, const Variant &now, const Variant &value) {
	const String kind = kind_in_words(value);
	complain(m, index, "%s holds %s, and this gives %s, so it was not changed. Store it in a variable that holds %s.",
			variable, kind_in_words(now), kind, kind);
}

// ---- Mouse Pick ----

void SCMousePickAction::_bind_methods() {
	using K = SCMousePickAction;
	about<K>("Find what is under the mouse, for point and click, hovering and picking things up. It casts a line from "
			 "the camera through the cursor and stores what it hits, also behind a button or a panel. The condition "
			 "Pointer Over UI tells whether a click is theirs. In a 3D game, give triggers a layer of their own, or it "
			 "finds the area around a chest before the chest.");
	const auto in_3d = [](const K &k) { return !K::shown_on_2d(&k); };
	setting<&K::camera_path>("The camera to look through, in a 3D game. Leave empty for the one that shows the game.")
			.shown_if(in_3d);
	setting<&K::distance>(SC::distance(), "How far to look, in metres, in a 3D game.").shown_if(in_3d);
	setting<&K::layers>(layers_3d(),
			"What can be picked, by layer. World is walls, ground and anything you add yourself. The ready-made "
			"player, enemies and pickups each have a layer of their own.");
	setting<&K::store_node_in>("The variable the node under the cursor goes into.");
	setting<&K::store_point_in>("The variable the point under the cursor goes into.");
	setting<&K::hit_event>(
			"The event sent when something new comes under the cursor. Resting on the same thing does not send it "
			"again while the state lasts, but moving off it and back does.");
	setting<&K::only_while_held>(
			"Only look while this input is held. It can be a key, a mouse button, a gamepad input or an input action. "
			"Empty always looks.");
	ClassDB::bind_method(D_METHOD("_warn_pick", "m", "index", "named"), &K::_warn_pick);
}

String SCMousePickAction::_summary() const { return vformat("%s = what is under the mouse", store_node_in); }

void SCMousePickAction::_warn_pick(SCMachineBase *m, int index, Node *named) {
	complain(m, index,
			"Camera names %s, which is %s, so the game's own camera is looked through instead. Pick a Camera3D.",
			camera_path, named ? "a " + named->get_class() : String("not there"));
}

// ---- Warp Mouse ----

void SCWarpMouseAction::_bind_methods() {
	using K = SCWarpMouseAction;
	about<K>("Move the mouse pointer at once, as if the player had moved the mouse: to the middle of the screen when a "
			 "menu opens, onto the first button of a shop, onto the enemy a tutorial points out, or back where it was "
			 "after a cutscene. Only a computer has a pointer that can be moved. On a phone, a tablet or a web page it "
			 "stays put.");
	setting<&K::where>(choices<K::Where>({{"A_NODE", "A Node"}, {"A_PLACE", "A Place"}, {"THE_MIDDLE", "The Middle"}}),
			"Where to move the pointer to.");
	setting<&K::position>(
			"The place on the screen, in pixels from the top left of the game's view, as Mouse Position gives it.")
			.shown_for<&K::where>({A_PLACE});
	setting<&K::node_path>("The node to move the pointer onto. Leave empty for Self, the node this Machine works on.")
			.shown_for<&K::where>({A_NODE});
	ClassDB::bind_method(D_METHOD("place_on_screen", "m", "index"), &K::place_on_screen);
	ClassDB::bind_method(D_METHOD("_warn_warp", "m", "index", "which", "node"), &K::_warn_warp);
}

String SCWarpMouseAction::_summary() const {
	switch (where) {
		case A_NODE: return vformat("Move the mouse pointer onto %s", name_in_line(node_path));
		case A_PLACE: return vformat("Move the mouse pointer to %s", said(position));
		default: return "Move the mouse pointer to the middle of the screen";
	}
}

Variant SCWarpMouseAction::place_on_screen(SCMachineBase *m, int index) {
	return sc_native_helper(SC_NAME("warp_mouse_place_on_screen"), Array::make(this, m, index));
}

void SCWarpMouseAction::_warn_warp(SCMachineBase *m, int index, int which, Node *node) {
	String start = vformat("Warp Mouse on %s: ", name_of(m));
	if (which == NO_NODE) {
		complain(m, index, "there is no node here to move the pointer onto. Pick one under Node.");
	} else if (which == CANNOT_MOVE) {
		say_warning(start +
				"the pointer cannot be moved here, so it stays where it is. Only Windows, macOS and Linux let a game "
				"move it. Phones, tablets and web pages do not.");
	} else if (!node) {
		return;
	} else if (which == NO_PLACE) {
		complain(m, index, "%s is a %s, which has no place on the screen. Pick a 2D or 3D node, or a Control.",
				node->get_name(), node->get_class());
	} else if (which == NO_CAMERA) {
		complain(m, index,
				"there is no Camera3D showing the game, so %s has no place on the screen. Add a Camera3D and tick "
				"Current on it.",
				node->get_name());
	} else if (which == BEHIND_CAMERA) {
		complain(m, index, "%s is behind the camera, so the pointer stayed where it was.", node->get_name());
	}
}
