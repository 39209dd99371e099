// The Queue Free kind; see the header.
#include "kinds/node/destroy.h"

void SCQueueFreeAction::_bind_methods() {
	using K = SCQueueFreeAction;
	about<K>("Remove a node from the game, or every node in a group, such as all the pickups left on a floor or every "
			 "bullet when a boss dies. What somebody holds is gone with them: let Carry put it down before.");
	setting<&K::node_path>("Node to remove. Leave empty to remove Self, the node this Machine works on.")
			.shown_if([](const K &k) { return k.group.is_empty(); });
	setting<&K::group>("Or remove every node in this group, wherever they are." SC_JOIN_GROUP);
	setting<&K::delay>(seconds(),
			"Wait this many seconds of game time first. The wait stands still while the game is paused, unless the "
			"machine keeps running through a pause.");
	ClassDB::bind_method(D_METHOD("_warn_destroy", "m", "index"), &K::_warn_destroy);
	ClassDB::bind_static_method("SCQueueFreeAction", D_METHOD("_runs_through_pause", "m"), &runs_through_pause);
}

String SCQueueFreeAction::_summary() const {
	const String what = group.is_empty() ? name_in_line(node_path, "Self") : vformat("every node in %s", group);
	return vformat("Destroy %s%s", what, delay > 0 ? vformat(" after %s s", number(delay)) : String());
}

void SCQueueFreeAction::_warn_destroy(SCMachineBase *m, int index) {
	complain(m, index,
			"%s points at nothing, so nothing is removed. Pick the node under Node, or it was removed already.",
			name_in_line(node_path, "Self"));
}
