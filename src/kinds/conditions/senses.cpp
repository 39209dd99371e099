// The conditions about what a character sees and remembers; see the header.
#include "kinds/conditions/senses.h"

// ---- Can See ----

void SCCanSeeCondition::_bind_methods() {
	using K = SCCanSeeCondition;
	about<K>(
			"True while the character can actually see what it is dealing with, according to its Perception node. That "
			"means in range, inside the view cone, and not behind a wall. Tick Invert for \"it has lost sight of it\", "
			"the point where a chase turns into a search. It differs from Target Lost, because this goes false the "
			"instant sight is broken, while Target Lost waits to see whether sight comes back before it says "
			"anything.");
	setting<&K::body_path>("The character doing the seeing. Leave empty for Self, the node this Machine works on.");
	setting<&K::group>(
			"True only when what it sees is in this group. Empty accepts whatever the senses found." SC_JOIN_GROUP);
	setting<&K::store_seen_in>(
			"Store what it can see in this variable, so the state can act on it. When nothing is seen it keeps the "
			"last one, so the last one seen is still known. Empty stores nothing.");
	ClassDB::bind_method(D_METHOD("_warn_can_see", "m", "_which", "body"), &K::_warn_can_see);
}

String SCCanSeeCondition::_summary() const {
	return group.is_empty() ? String("Can see something") : vformat("Can see a %s", group);
}

void SCCanSeeCondition::_warn_can_see(SCMachineBase *m, int which, Node *body) {
	say_warning(vformat("Can See on %s: %s has no Perception node, so it can never see anything. Add one under the "
						"character, or pick one that has one under Body.",
			name_of(m), body ? name_of(body) : with_what_is_held(name_in_line(body_path, "Self"), this, m)));
}

// ---- Target Lost ----

void SCTargetLostCondition::_bind_methods() {
	using K = SCTargetLostCondition;
	about<K>("True when the character had something and cannot see it any more, and has not been able to for a moment. "
			 "This is what turns a chase into a search. The wait matters. Without it, a target stepping behind a "
			 "pillar for a tenth of a second would break off the chase. Give it half a second or so and only a real "
			 "disappearance counts.");
	setting<&K::body_path>("The character. Leave empty for Self, the node this Machine works on.");
	setting<&K::out_of_sight_for>(SC::seconds(),
			"How long it must have been out of sight, in seconds. A moment's worth stops a pillar breaking off a "
			"chase.");
	setting<&K::only_when_forgotten>(
			"True only once it has given up altogether and forgotten, not while it is still remembering. The "
			"Perception node's Remember For decides when that is.");
	ClassDB::bind_method(D_METHOD("_warn_target_lost", "m", "which", "node"), &K::_warn_target_lost);
}

String SCTargetLostCondition::_summary() const {
	return only_when_forgotten ? String("It has given up") : vformat("Lost sight for %s s", number(out_of_sight_for));
}

void SCTargetLostCondition::_warn_target_lost(SCMachineBase *m, int which, Node *node) {
	if (which == NO_SENSES) {
		say_warning(vformat(
				"Target Lost on %s: %s has no Perception node, so it never has anything to lose. Add one under "
				"the character, or pick one that has one under Body.",
				name_of(m), node ? name_of(node) : with_what_is_held(name_in_line(body_path, "Self"), this, m)));
	} else if (node) {
		warn_once_for(m, vformat("target_lost_%d", node->get_instance_id()),
				vformat("Target Lost on %s waits %s s out of sight, but its Perception forgets after %s s (Remember "
						"For), so it can never be true. Make Out Of Sight For shorter than Remember For, or tick Only "
						"When Forgotten.",
						name_of(m), number(out_of_sight_for), number(node->get(SC_NAME("remember_for")))));
	}
}
