// The words of To Global and To Local; see the header.
#include "kinds/transform/own_space.h"

#include "kinds/transform/words.h"

namespace {

void warn_no_space(SCMachineBase *m, int index, const SCMachineAction *action, const Node *node) {
	const String problem = node
			? vformat("%s is not a 2D node, a 3D node or a Control, so it has no space of its own", node->get_name())
			: String("there is no node here to measure from");
	warn_pick_node(action, m, index, problem);
}

void warn_not_stored(SCMachineBase *m, int index, const SCMachineAction *action) {
	action->complain(m, index, "Store In is empty, so the answer goes nowhere. Pick a variable under Store In.");
}

} // namespace

// ---- To Global ----

void SCToGlobalAction::_bind_methods() {
	using K = SCToGlobalAction;
	about<K>("Turn a place in a node's own space into a place in the world, the way Godot's to_global does. It finds "
			 "the spot two metres in front of a gun where a bullet should start, a point just above a character's "
			 "head, or a place beside a door to walk to. The place is measured from the node itself, along its own "
			 "directions, so the answer follows the node as it moves, turns and grows. Works on a 2D node, a 3D one "
			 "and a Control. To Local turns it back. In 3D a node's forward is along minus Z, so two metres in front "
			 "of it is (0, 0, -2). In 2D, right is plus X and down is plus Y.");
	setting<&K::node_path>(
			"The node whose own space the place is in. Leave empty for Self, the node this Machine works on.");
	setting<&K::local_point>(anything(Variant::VECTOR3),
			"The place in the node's own space, with two numbers in a 2D game and three in a 3D one. (0, 0, -2) is two "
			"metres in front of a 3D node, and (0, 0) is the node itself.");
	setting<&K::store_in>(
			"The variable the place in the world goes into. Move To, Look At or Spawn can use it from there.");
	ClassDB::bind_method(D_METHOD("_warn_global", "m", "index", "which", "node"), &K::_warn_global);
}

String SCToGlobalAction::_summary() const {
	return vformat("%s = %s from %s, in the world", store_in, said(local_point), name_in_line(node_path));
}

void SCToGlobalAction::_warn_global(SCMachineBase *m, int index, int which, Node *node) {
	if (which == NO_SPACE) {
		warn_no_space(m, index, this, node);
	} else if (which == NOT_STORED) {
		warn_not_stored(m, index, this);
	}
}

// ---- To Local ----

void SCToLocalAction::_bind_methods() {
	using K = SCToLocalAction;
	about<K>("Turn a place in the world into a place in a node's own space, the way Godot's to_local does. It tells "
			 "how far in front of the player an enemy is, whether a click landed left or right of a turret, or where "
			 "on a moving platform something is standing. The answer is measured from the node itself, along its own "
			 "directions, so it follows the node as it moves, turns and grows. Works on a 2D node, a 3D one and a "
			 "Control. To Global turns it back. In 3D a node's forward is along minus Z, so something in front of it "
			 "comes out with a Z below 0. In 2D, right is plus X and down is plus Y.");
	setting<&K::node_path>(
			"The node whose own space to measure in. Leave empty for Self, the node this Machine works on.");
	setting<&K::global_point>(anything(Variant::VECTOR3),
			"The place in the world, with two numbers in a 2D game and three in a 3D one. Use Global Point Variable to "
			"read it from a variable. A node in one stands for where it is.");
	setting<&K::store_in>("The variable the place in the node's own space goes into.");
	ClassDB::bind_method(D_METHOD("_warn_local", "m", "index", "which", "node"), &K::_warn_local);
}

String SCToLocalAction::_summary() const {
	return vformat("%s = %s in %s's own space", store_in, said(global_point), name_in_line(node_path));
}

void SCToLocalAction::_warn_local(SCMachineBase *m, int index, int which, Node *node) {
	if (which == NO_SPACE) {
		warn_no_space(m, index, this, node);
	} else if (which == FLAT && node) {
		complain(m, index,
				"%s has a scale of 0, so its space is squashed flat and no place in the world has an answer in it. "
				"Give it a scale above 0 first.",
				node->get_name());
	} else if (which == NOT_STORED) {
		warn_not_stored(m, index, this);
	}
}
