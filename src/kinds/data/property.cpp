// The Get Property kind; see the header.
#include "kinds/data/property.h"

void SCGetPropertyAction::_bind_methods() {
	using K = SCGetPropertyAction;
	about<K>("Read any property of any node into one of the machine's variables, such as a position, whether something "
			 "is visible, or a setting of another plugin's node.");
	setting<&K::node_path>("Node to read. Leave empty for Self, the node this Machine works on.");
	setting<&K::property>(
			"The property to read, picked from the list of what the node has. A colon reaches inside one, as in "
			"\"position:y\".");
	setting<&K::store_in>("The variable the value goes into.");
	ClassDB::bind_method(D_METHOD("_warn_get", "m", "index", "which", "node"), &K::_warn_get);
}

String SCGetPropertyAction::_summary() const { return vformat("%s = %s", store_in, property); }

void SCGetPropertyAction::_warn_get(SCMachineBase *m, int index, int which, Node *node) {
	if (which == NO_VARIABLE) {
		complain(m, index, " has no variable to put the value in. Pick one under Store In.");
	} else if (which == NO_NODE) {
		complain(m, index, "%s points at nothing, so %s is left as it was. Pick the node under Node.",
				name_in_line(node_path, "Self"), store_in);
	} else if (which == NO_PROPERTY && node) {
		warn_once_for(m, vformat("get:%s:%s", node->get_instance_id(), property),
				vformat("Get Property on %s: %s has no property called %s, so %s is left as it was. Pick one from the "
						"list beside the box.",
						name_of(m), node->get_name(), property, store_in));
	}
}
