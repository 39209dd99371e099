// The kinds that pass the time; see the header.
#include "kinds/ai/rounds.h"

#include "kinds/ai/strolls.h"
#include "kinds/steering.h"

// ---- Wander ----

void SCWanderAction::_bind_methods() {
	using K = SCWanderAction;
	about<K>("Amble about near a spot, with a pause between each stroll. A few villagers with it make a village look "
			 "lived in, and it is one action, with no state machine to build. Where it picks depends on the level. "
			 "With a navigation mesh it only picks places it can actually walk to, and without one it picks any point "
			 "in the circle and walks straight at it. A side-on 2D character, which only walks left and right, picks a "
			 "place along the ground to either side.");
	setting<&K::body_path>("The character wandering. Leave empty for Self, the node this Machine works on.");
	setting<&K::home_path>("Stay near where this node is as the state starts. Moving it afterwards does not move the "
						   "wandering. Empty wanders around wherever it happened to be when the state was entered. "
						   "Passengers of a ferry had better stand: they would walk back to where they came aboard.");
	setting<&K::radius>(distance(), "How far from home it may stray.");
	setting<&K::speed>(distance(), "How fast it ambles.");
	setting<&K::speed_variable>("Read the speed from this variable instead.");
	setting<&K::arrive_within>(distance(), "How close counts as having arrived.");
	setting<&K::pause_for>(seconds(), "Seconds to stand still between strolls.");
	setting<&K::random_extra_pause>(seconds(),
			"Up to this many extra seconds of standing still, picked at random, so several of them do not move in "
			"step.");
	steering_settings<K>("Turn it to face the way it is walking.");
	BIND_CONSTANT(TRIES);
	ClassDB::bind_method(D_METHOD("_warn_no_home", "m"), &K::_warn_no_home);
	ClassDB::bind_method(D_METHOD("_somewhere", "body", "home"), &K::_somewhere);
}

String SCWanderAction::_summary() const { return vformat("Wander within %s", format_number(radius)); }
String SCWanderAction::_holds_its_state() const { return "Move on with an event sent after a Delay"; }

void SCWanderAction::_warn_no_home(SCMachineBase *m) {
	const char *reason =
			home_path.is_empty() ? "there is no body to wander around" : "the node named in Home was not found";
	say_warning(vformat("Wander on %s: %s, so there is nowhere to wander around and the character stands still.",
			name_of(m), reason));
}

Variant SCWanderAction::_somewhere(Node *body, const Variant &home) {
	return is_null_or_freed(home) ? Variant() : place_for_a_stroll(body, home, *this);
}

// ---- Patrol ----

void SCPatrolAction::_bind_methods() {
	using K = SCPatrolAction;
	about<K>("Walk a round from one marker to the next, waiting at each, for ever. Put empty nodes in the level where "
			 "you want it to go and list them here. A walker that falls turns back at the edge of its floor. The place "
			 "it has got to is kept in a variable, not in the action. A guard that breaks off to chase somebody picks "
			 "the round up again at the point it left. Who is held up for a second goes on to the next marker.");
	setting<&K::body_path>("The character walking the round. Leave empty for Self, the node this Machine works on.");
	setting<&K::points>(list_of(Variant::NODE_PATH),
			"The markers to walk between, in order. Any node will do, such as an empty Node3D or Node2D placed where "
			"you want it to go.");
	setting<&K::route_group>(
			"Or walk past every marker in this group, in the order they come in the scene." SC_JOIN_GROUP);
	setting<&K::route_group_variable>(
			"Read the route's group from this String variable instead, so guards sharing one template each walk their "
			"own route, set under their Machine's Starting Values.");
	setting<&K::order>(choices<K::Order>({{"LOOP", "Loop"}, {"PING_PONG", "Ping Pong"}, {"ONCE", "Once"}}),
			"What to do at the end of the list.");
	setting<&K::speed>(distance(), "How fast it walks.");
	setting<&K::speed_variable>("Read the speed from this variable instead.");
	setting<&K::arrive_within>(distance(), "How close to a marker counts as having reached it.");
	setting<&K::wait_at_each>(seconds(), "Seconds to wait at each marker before moving on.");
	setting<&K::progress_variable>(
			"The variable that remembers which marker it is heading for, so it picks up where it left off after "
			"chasing somebody. Two Patrol actions in one machine need different names here. To walk a Once round "
			"again, set it to 0 with Set Variable before.");
	setting<&K::reached_event>("Event sent each time it reaches a marker. Empty sends nothing.");
	setting<&K::finished_event>("Event sent when a Once round is finished.");
	steering_settings<K>("Turn it to face the way it is walking.");
	ClassDB::bind_method(D_METHOD("_warn_patrol", "m", "index", "which", "marker"), &K::_warn_patrol);
}

String SCPatrolAction::_summary() const {
	if (points.is_empty()) {
		return !route_group_variable.is_empty() ? vformat("Patrol the markers in [%s]", route_group_variable)
				: !route_group.is_empty()		? vformat("Patrol the %s markers", route_group)
												: String("No markers to patrol yet");
	}
	PackedStringArray names;
	for (int64_t i = 0; i < points.size(); i++) {
		names.push_back(name_in_line(points[i], not_picked()));
	}
	String markers = names[names.size() - 1];
	if (names.size() > 1) {
		names.resize(names.size() - 1);
		markers = vformat("%s and %s", String(", ").join(names), markers);
	}
	const char *line = order == PING_PONG ? "Patrol %s and back" : order == ONCE ? "Patrol %s once" : "Patrol %s";
	return vformat(line, markers);
}

String SCPatrolAction::_holds_its_state() const {
	return order == ONCE ? "" : "Set Order to Once, or move on with an event sent after a Delay";
}

PackedStringArray SCPatrolAction::_variables_written() const {
	return progress_variable.is_empty() ? PackedStringArray()
										: filled_in({progress_variable, step_variable_of(progress_variable)});
}

PackedStringArray SCPatrolAction::_events_sent() const {
	PackedStringArray sent = filled_in({reached_event});
	if (order == ONCE && finished_event != reached_event) {
		sent.append_array(filled_in({finished_event}));
	}
	return sent;
}

void SCPatrolAction::_warn_patrol(SCMachineBase *m, int index, int which, int marker) {
	if (which == NO_ROUTE) {
		complain(m, index,
				" has no round to walk. Name the markers in Points, or put them in a group and name that group.");
	} else {
		complain(m, index,
				"marker %d of its round is missing, so the patrol stops here. A marker that was renamed or deleted has "
				"to be picked again.",
				marker);
	}
}
