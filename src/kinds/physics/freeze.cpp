// The Freeze kind; see the header.
#include "kinds/physics/freeze.h"

void SCFreezeAction::_bind_methods() {
	using K = SCFreezeAction;
	about<K>("Hold a RigidBody still where it is, let it go again, or switch gravity off and on for it. A crate stays "
			 "put until it is pushed, a boulder waits for the player to walk past, a block is frozen by an ice spell, "
			 "a balloon floats. Give it a time and it changes back on its own, as an ice spell wears off.");
	setting<&K::node_path>("The RigidBody. Leave empty for Self, the node this Machine works on.");
	setting<&K::change>(choices<K::Change>({{"FREEZE", "Freeze"}, {"UNFREEZE", "Unfreeze"},
								{"GRAVITY_OFF", "Gravity Off"}, {"GRAVITY_ON", "Gravity On"}}),
			"What to do. Gravity On puts back the gravity that a Gravity Off switched off.");
	setting<&K::for_seconds>(seconds(),
			"Change it back after this many seconds. Zero leaves it changed. A body that is frozen again meanwhile "
			"still comes free when the first time is over. With an Unfreeze above this, the time starts again.");
	ClassDB::bind_method(D_METHOD("_warn_freeze", "m", "index", "which", "node"), &K::_warn_freeze);
}

String SCFreezeAction::_summary() const {
	String line = "Gravity on for %s%s";
	switch (change) {
		case FREEZE: line = "Freeze %s%s"; break;
		case UNFREEZE: line = "Unfreeze %s%s"; break;
		case GRAVITY_OFF: line = "Gravity off for %s%s"; break;
		default: break;
	}
	return vformat(line, name_in_line(node_path), for_seconds > 0 ? vformat(" for %s s", number(for_seconds)) : "");
}

void SCFreezeAction::_warn_freeze(SCMachineBase *m, int index, int which, Node *node) {
	if (which == NO_NODE) {
		complain(m, index, "Node points at nothing, so nothing is frozen. Pick a RigidBody under Node.");
	} else if (which == NO_RIGID_BODY && node) {
		say_warning(vformat("Freeze on %s: %s is not a RigidBody, and only a RigidBody can be frozen or float.",
				name_of(m), node->get_name()));
	} else if (which == GRAVITY_WAS_NOT_OFF && node) {
		say_warning(vformat("Freeze on %s: %s did not have its gravity switched off by a Gravity Off, so there is "
							"nothing to put back. Set the body's own Gravity Scale to make it fall.",
				name_of(m), node->get_name()));
	}
}
