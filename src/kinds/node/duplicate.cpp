// The Duplicate kind; see the header.
#include "kinds/node/duplicate.h"

void SCDuplicateAction::_bind_methods() {
	using K = SCDuplicateAction;
	about<K>("Make a copy of a node already in the game, beside it, such as another enemy like this one, a second coin "
			 "or a clone. The copy has everything the original has, including any Machine under it, which starts "
			 "afresh. A copy of Self made as a state starts will make a copy of itself as it starts too, and so on for "
			 "ever. The copies join the game at the end of the frame, one round at a time, and no more than a hundred "
			 "are made in a frame, with a warning saying why.");
	setting<&K::node_path>("The node to copy. Leave empty for Self, the node this Machine works on.");
	setting<&K::offset>(
			anything(Variant::VECTOR3), "How far from the original the copy appears. A 2D copy uses X and Y.");
	setting<&K::store_in>("The variable the copy goes into, so later actions can use it. Empty stores nothing.");
	ClassDB::bind_method(D_METHOD("_warn_duplicate", "m", "index", "which", "original", "most"), &K::_warn_duplicate,
			DEFVAL(Variant()), DEFVAL(0));
}

String SCDuplicateAction::_summary() const { return vformat("Copy %s", name_in_line(node_path, "Self")); }

void SCDuplicateAction::_warn_duplicate(SCMachineBase *m, int index, int which, Node *original, int most) {
	if (which == NO_NODE) {
		complain(m, index, "%s points at nothing, so nothing is copied. Pick the node to copy under Node.",
				name_in_line(node_path, "Self"));
	} else if (which == TOP_OF_THE_SCENE && original) {
		complain(m, index,
				"%s is the top of the scene, which has nothing to sit beside, so it is not copied. Copy a node inside "
				"the scene instead.",
				name_of(original));
	} else if (original) {
		say_warning(vformat("Duplicate on %s made %d copies in one frame and stopped, because a copy is copying itself "
							"as it starts. Put Duplicate in a state that is not the first one the copy runs.",
				name_of(original), most));
	}
}
