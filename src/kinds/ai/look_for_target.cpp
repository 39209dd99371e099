// The Look For Target kind; see the header.
#include "kinds/ai/look_for_target.h"

void SCLookForTargetAction::_bind_methods() {
	using K = SCLookForTargetAction;
	about<K>("Keep watch. While this state runs, the character looks for what Look For names (the player, say), and "
			 "this sends an event when it turns up, or when what it was watching is given up on. Put it in a state "
			 "that is doing something else as well, as a guard patrols *and* watches. The Perception node under the "
			 "character holds the range, the view cone and the memory, and is a child node SCPerception.");
	setting<&K::body_path>("The character doing the looking. Leave empty for Self, the node this Machine works on.");
	setting<&K::look_for>("The group of whom it looks for, such as player, or enemies." SC_JOIN_GROUP);
	setting<&K::spotted_event>(
			"Event sent when something comes into view, or an ally passes it on, or what it was dealing with comes "
			"back into view. Something it only remembers, out of sight, is not spotted again.");
	setting<&K::lost_event>(
			"Event sent when what it was watching has been out of sight long enough to give up on. The Perception "
			"node's Remember For sets how long.");
	setting<&K::store_target_in>("Store what it noticed in this variable, so the rest of the template can act on it.");
	setting<&K::look_at_once>(
			"Look once as the state is entered, without waiting for the Perception node's next look. Off is fine, but "
			"on makes a state react without a tick's delay.");
	ClassDB::bind_method(D_METHOD("_warn_look", "m"), &K::_warn_look);
}

String SCLookForTargetAction::_summary() const {
	const String what = look_for.is_empty() ? String("something") : String(look_for).capitalize();
	return spotted_event.is_empty() ? vformat("Look for %s", what)
									: vformat("Look for %s, %s when found", what, spotted_event);
}

PackedStringArray SCLookForTargetAction::_variables_written() const { return filled_in({store_target_in}); }

void SCLookForTargetAction::_warn_look(SCMachineBase *m) {
	say_warning(vformat("Look For Target on %s has no Perception node under the character.", name_of(m)));
}
