// The Drag kind; see the header.
#include "kinds/input/drag.h"

void SCDragAction::_bind_methods() {
	using K = SCDragAction;
	about<K>(
			"Let the player pick something up with the mouse and move it, such as a card, a puzzle piece, an item or a "
			"chair. Press on it, move the mouse, and let go to drop it. On a touch screen, only the first finger "
			"drags. Works in 2D and in 3D, where it slides across the ground at the height it was picked up. It needs "
			"a collision shape to be pressed on, or it can be a sprite or a control, which are pressed on where they "
			"are drawn. A rigid body is held still while it is carried and falls again when it is dropped. It carries "
			"on for as long as the state is active, and does not hold the state up. If picking it up leads to another "
			"state, that one needs a Drag, too. A control that is dropped beside its place in a container, such as a "
			"card in a row, lies there until Call Method calls queue_sort on the container. To click a thing as well, "
			"such as a puzzle piece that a click turns, put Touch Gesture above Drag. In a heap, all under the mouse "
			"hear that: give only the state to which Picked Up Event leads a Touch Gesture. Buttons that lie over it "
			"keep their clicks, and a bare panel doesn't: pause the game while it is open, or ask Pointer Over UI.");
	setting<&K::node_path>(
			"What gets dragged. Leave empty for Self, the node this Machine works on. A sprite or a plain node can be "
			"pressed on in the areas below it, too: turn off Pickable (in 3D Ray Pickable) on one that isn't for that, "
			"such as a tower's range.");
	setting<&K::input_action>(
			"What picks it up while held. It can be a mouse button, a key, a gamepad input or an input action.");
	setting<&K::from_anywhere>(
			"Pick it up wherever the mouse is when the button is pressed, not only when the mouse is over it.");
	setting<&K::picked_up_event>("The event sent when it is picked up.");
	setting<&K::dropped_event>("The event sent when it is dropped.");
	ClassDB::bind_method(D_METHOD("_warn_drag", "m", "index", "which", "node"), &K::_warn_drag);
}

String SCDragAction::_summary() const { return vformat("Drag with %s", input_action); }

void SCDragAction::_warn_drag(SCMachineBase *m, int index, int which, Node *node) {
	if (which == NO_NODE) {
		complain(m, index, "there is no node %s to drag. Pick it again under Node.",
				node_path.is_empty() ? String("here") : vformat("at %s", node_path));
	} else if (which == NO_BUTTON) {
		complain(m, index, " has no button picked to pick it up with. Pick one under Input Action.");
	} else if (!node) {
		return;
	} else if (which == NO_PLACE) {
		complain(m, index, "%s is a %s, which has no place in the game to move. Pick a 2D or 3D node, or a Control.",
				node->get_name(), node->get_class());
	} else if (which == NOTHING_TO_PRESS) {
		complain(m, index,
				"%s has no collision shape, picture or box to press on, so it can never be picked up. Give it a "
				"collision shape, or tick From Anywhere.",
				node->get_name());
	} else if (which == NO_CAMERA) {
		complain(m, index,
				"there is no Camera3D showing the game, so the mouse has no place in the world to carry %s to. Add a "
				"Camera3D and tick Current on it.",
				node->get_name());
	}
}
