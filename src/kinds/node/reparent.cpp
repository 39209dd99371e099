// The Reparent kind; see the header.
#include "kinds/node/reparent.h"

void SCReparentAction::_bind_methods() {
	using K = SCReparentAction;
	about<K>("Move a node, and everything under it, to sit under another node, its new parent. Think of a sword picked "
			 "up into the hand, a passenger stepping onto a moving platform so it rides along, a key dropped back into "
			 "the level, or a card moved from the deck to the hand. It moves with its new parent from then on. Keep "
			 "Global Transform leaves it where it is in the world as it changes parent, as Godot's reparent() does. "
			 "Off, it keeps its place relative to its parent, and jumps to the same spot on the new one. What comes "
			 "below it in the same state, and needs the node in its new place, has Wait For Previous ticked, and so "
			 "has each action between the two. A path that only leads up, such as ../.., is the new parent from then "
			 "on: send the old one its event before. A rider with a body of his own pushes away the horse that he sits "
			 "on: take Carry, or Set Collision, Disable first.");
	setting<&K::node_path>("The node to move. Leave empty for Self, the node this Machine works on.");
	setting<&K::new_parent_path>(
			"The node it goes under, as picked in the scene: a path counts from where this machine was at first. "
			"Leave empty for the scene being played.");
	setting<&K::keep_global_transform>(
			"Keep it where it is in the world, turned and sized as it is. Off, it keeps its position, rotation and "
			"scale relative to its parent, and so jumps with the change.");
	ClassDB::bind_method(D_METHOD("_warn_reparent", "m", "index", "which", "node", "parent"), &K::_warn_reparent);
}

String SCReparentAction::_summary() const {
	return vformat("Move %s under %s%s", name_in_line(node_path), name_in_line(new_parent_path, "the scene"),
			keep_global_transform ? "" : ", in the same place relative to it");
}

void SCReparentAction::_warn_reparent(SCMachineBase *m, int index, int which, Node *node, Node *parent) {
	if (which == NO_NODE) {
		complain(m, index, "there is no node here to move. Pick one under Node.");
	} else if (which == NO_PARENT && node) {
		complain(m, index, "New Parent points at nothing, so %s stays where it is. Pick the node it goes under.",
				name_of(node));
	} else if (which == TOP_OF_THE_SCENE && node) {
		complain(m, index, "%s is the top of the scene, which cannot be moved under anything.", name_of(node));
	} else if (which == INSIDE_ITSELF && node && parent) {
		complain(m, index, "%s cannot go under %s, which is %s. Pick a node outside it.", name_of(node),
				name_of(parent), node == parent ? "itself" : "inside it");
	}
}
