// The kinds that are after somebody; see the header.
#include "kinds/ai/pursuit.h"

#include "common/addon_script.h"
#include "kinds/steering.h"

// ---- Chase ----

void SCChaseAction::_bind_methods() {
	using K = SCChaseAction;
	about<K>("Go after whatever the Perception node is dealing with, keeping after it as it moves. It walks along the "
			 "navigation mesh when the character has a NavigationAgent under it, and in a straight line when it has "
			 "not, so the same action suits a maze and an open field. It stops a little short of its target and sends "
			 "an event when it gets there, often the cue for an attack. On stairs, set the agent's Path Desired "
			 "Distance to 0.5. A bird that dives at somebody in 3D takes Move Character, with A Velocity.");
	setting<&K::body_path>("The character doing the chasing. Leave empty for Self, the node this Machine works on.");
	setting<&K::target_variable>(
			"Chase whatever is in this variable instead of what the Perception node found. Leave it empty to use the "
			"senses.");
	setting<&K::speed>(distance(), "How fast it goes, in metres per second in 3D or pixels per second in 2D.");
	setting<&K::speed_variable>("Read the speed from this variable instead.");
	setting<&K::stop_within>(distance(),
			"Stop this far short of it, so it does not push into what it is chasing. 0 for an enemy that hurts by "
			"touching.");
	setting<&K::reached_event>(
			"Event sent when it gets that close. It doesn't come below somebody on another floor: to leap up to him, "
			"take Check with Distance. Empty sends nothing.");
	setting<&K::finish_on_arrival>(
			"Finish once it has arrived, so a transition on FINISHED carries on. Off keeps chasing until the state is "
			"left. Losing what it chases never finishes it, and it stands and waits.");
	steering_settings<K>("Turn it to face what it is chasing as it goes.");
	ClassDB::bind_method(D_METHOD("_warn_dealing", "m", "index", "body"), &K::_warn_dealing);
	ClassDB::bind_static_method(get_class_static(),
			D_METHOD("dealing_with", "m", "index", "body", "variable", "action_name"), &K::dealing_with);
	ClassDB::bind_static_method(get_class_static(),
			D_METHOD("warn_dealing_with", "m", "index", "body", "variable", "action_name"), &K::warn_dealing_with);
}

String SCChaseAction::_summary() const {
	return vformat("Chase %s, stopping %s short",
			target_variable.is_empty() ? String("what it senses") : String(target_variable),
			format_number(stop_within));
}

String SCChaseAction::_holds_its_state() const {
	return finish_on_arrival ? "" : "Tick Finish On Arrival, or move on with an event sent after a Delay";
}

void SCChaseAction::_warn_dealing(SCMachineBase *m, int index, Node *body) {
	warn_dealing_with(m, index, body, target_variable, "Chase");
}

void SCChaseAction::warn_dealing_with(
		SCMachineBase *m, int index, Node *body, const StringName &variable, const String &action_name) {
	ERR_FAIL_NULL(m);
	if (variable.is_empty()) {
		const bool has_senses = !is_null_or_freed(move_script.call(SC_NAME("senses_of"), body));
		// Somebody without eyes can still pass on that he was hit.
		if (!has_senses && body && action_name != "Alert Allies") {
			warn_once(m, index,
					vformat("%s on %s: %s has no Perception node to find anything with, and no Target Variable is "
							"named, so there is never anything to deal with. Add a child node SCPerception to %s, or "
							"name a variable holding the target.",
							action_name, name_of(m), name_of(body), name_of(body)));
		}
	} else if (!m->has_value(variable)) {
		warn_once(m, index,
				vformat("%s on %s: there is no variable called %s, so there is nothing to deal with. Pick one of the "
						"template's variables, or leave it empty for what the Perception node found.",
						action_name, name_of(m), variable));
	} else if (const Variant held = m->get_value(variable);
			   held.get_type() != Variant::NIL && held.get_type() != Variant::OBJECT) {
		warn_once(m, index,
				vformat("%s on %s: %s holds %s, which is not a node, so there is nothing to deal with. Put a node in "
						"it, such as the one Look For Target stores.",
						action_name, name_of(m), variable, kind_in_words(held)));
	}
}

Node *SCChaseAction::dealing_with(
		SCMachineBase *m, int index, Node *body, const StringName &variable, const String &action_name) {
	ERR_FAIL_NULL_V(m, nullptr);
	warn_dealing_with(m, index, body, variable, action_name);
	return live_node(move_script.call(SC_NAME("dealing_with"), m, body, variable));
}

// ---- Flee ----

void SCFleeAction::_bind_methods() {
	using K = SCFleeAction;
	about<K>("Run away from whatever the Perception node is dealing with. It heads for open ground on the far side, "
			 "keeps going until it is far enough away, and says so when it is safe. It jumps down from a ledge of up "
			 "to twice its height, but not over a cliff. Seen from above, and held in a corner for a second, it slips "
			 "out past whoever has come near. It suits anything that should not fight, such as a villager, a deer or a "
			 "wounded soldier.");
	setting<&K::body_path>("The character running away. Leave empty for Self, the node this Machine works on.");
	setting<&K::target_variable>("Run from whatever is in this variable instead of what the Perception node found.");
	setting<&K::speed>(distance(), "How fast it runs.");
	setting<&K::speed_variable>("Read the speed from this variable instead.");
	setting<&K::safe_distance>(distance(), "How far away counts as safe. Once it is this far, it stops.");
	setting<&K::look_ahead>(distance(),
			"How far ahead it aims each time it looks, in front of it and away from what it is running from.");
	setting<&K::safe_event>(
			"Event sent once it is safely away, or once what it was running from is forgotten. Sent once each time it "
			"becomes safe. Empty sends nothing.");
	setting<&K::finish_when_safe>("Finish once it is safe, so a transition on FINISHED carries on.");
	steering_settings<K>("Turn it to face the way it is running.");
	ClassDB::bind_method(D_METHOD("_warn_dealing", "m", "index", "body"), &K::_warn_dealing);
}

String SCFleeAction::_summary() const { return vformat("Run away until %s clear", format_number(safe_distance)); }

String SCFleeAction::_holds_its_state() const {
	return finish_when_safe ? "" : "Tick Finish When Safe, or move on with an event sent after a Delay";
}

void SCFleeAction::_warn_dealing(SCMachineBase *m, int index, Node *body) {
	SCChaseAction::warn_dealing_with(m, index, body, target_variable, "Flee");
}

// ---- Search Last Known ----

void SCSearchLastKnownAction::_bind_methods() {
	using K = SCSearchLastKnownAction;
	about<K>("Go and look where it last saw the thing it was chasing. This is the action that makes an enemy feel like "
			 "it is thinking. It does not know where you are, it knows where you *were*, and it goes there to find "
			 "out. The place comes from the Perception node's memory. If it sees its target again on the way, Look "
			 "For Target in the same state says so and the template can turn back into a chase.");
	setting<&K::body_path>("The character doing the searching. Leave empty for Self, the node this Machine works on.");
	setting<&K::speed>(distance(), "How fast it searches, usually slower than a chase.");
	setting<&K::speed_variable>("Read the speed from this variable instead.");
	setting<&K::arrive_within>(distance(), "How close to the remembered place counts as having got there.");
	setting<&K::look_around_for>(seconds(),
			"Seconds to stand and look around after arriving, turning one way and the other, before giving up. Hardly "
			"moving for a second, because somebody is standing on the spot or something is in the way, counts as "
			"arriving.");
	setting<&K::gave_up_event>(
			"Event sent once, when it has arrived and looked around and found nothing, or has nowhere to look.");
	setting<&K::arrived_event>("Event sent the moment it reaches the place, before it looks around.");
	steering_settings<K>("Turn it to face the way it is going, and look one way and the other once it gets there.");
	ClassDB::bind_method(D_METHOD("_warn_search", "m", "index", "which"), &K::_warn_search);
}

String SCSearchLastKnownAction::_summary() const { return "Search where it was last seen"; }

void SCSearchLastKnownAction::_warn_search(SCMachineBase *m, int index, int which) {
	if (which == NO_SENSES) {
		say_warning(vformat("Search Last Known on %s has no Perception node under the character, so there is no last "
							"known place to search and it gives up at once.",
				name_of(m)));
	} else {
		complain(m, index,
				"its Perception has never seen anything, so there is no last known place to search and it gives up at "
				"once.");
	}
}
