// The conditions about the states of a machine, and about how long one has lasted; see the header.
#include "kinds/conditions/states.h"

// ---- Timeout ----

void SCTimeoutCondition::_bind_methods() {
	using K = SCTimeoutCondition;
	about<K>("True once the state has been running for this long.");
	setting<&K::seconds>(SC::seconds(), "Seconds in the state before it says yes.");
	setting<&K::random_extra>(
			SC::seconds(), "Up to this many extra seconds, picked at random each time the state is entered.");
}

String SCTimeoutCondition::_summary() const {
	return random_extra > 0 ? vformat("After %s to %s s", number(seconds), number(seconds + random_extra))
							: vformat("After %s s", number(seconds));
}

// ---- In State ----

void SCInStateCondition::_bind_methods() {
	using K = SCInStateCondition;
	about<K>("Is a machine in a state? A door that opens only while the switch's machine is in On, an enemy that only "
			 "attacks while the player's machine is in Vulnerable, a light that stays lit while this machine is in "
			 "Alarm. Leave Machine empty to ask about this machine. A state counts while anything inside it is running "
			 "too. A machine in Combat, and inside that in Attacking, is in Combat and in Attacking. A parallel state "
			 "running beside the others counts as well. A machine that is not running is in no state. Get State puts "
			 "the name of the state it is in into a variable instead.");
	setting<&K::machine_path>(
			"The machine to ask about. It can be a Machine node, a node with one under it, or a node inside something "
			"with a machine, such as an enemy's hurtbox. Leave empty for this machine.");
	setting<&K::state_name>("The state asked about, picked from the states of that machine's template.");
	ClassDB::bind_method(D_METHOD("_warn_in_state", "m", "which", "other"), &K::_warn_in_state);
}

String SCInStateCondition::_summary() const {
	return vformat("%s is in %s", name_in_line(machine_path, "This machine"), state_name);
}

void SCInStateCondition::_warn_in_state(SCMachineBase *m, int which, SCMachineBase *other) {
	if (which == NO_MACHINE) {
		say_warning(
				vformat("In State on %s: Machine points at no machine, so the answer is no. Pick a Machine, or a node "
						"with one under it, or it is gone by now.",
						name_of(m)));
		return;
	}
	String asked;
	if (other) {
		const Node *target = machine_target(other);
		asked = other == m ? String("this machine") : name_of(target ? target : other);
	}
	say_warning(
			vformat("In State on %s: %s has no state called %s, so the answer is always no. Pick the state from the "
					"list beside State Name.",
					name_of(m), asked, state_name.is_empty() ? String("(none picked)") : String(state_name)));
}

// ---- Sub State Finished ----

void SCSubStateFinishedCondition::_bind_methods() {
	using K = SCSubStateFinishedCondition;
	about<K>("True once the work inside this state is done. That means the sub state marked as an end state has been "
			 "reached and completed, or, when the state holds parallel states, every one of them has reached an end "
			 "state. Put it on a parent state to move on when everything inside it has completed.");
	setting<&K::require_own_actions>("Also wait for the parent's own actions, like the FINISHED event does.");
}

String SCSubStateFinishedCondition::_summary() const { return "Sub states completed"; }
