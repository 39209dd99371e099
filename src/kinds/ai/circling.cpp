// The kinds that hold their place around somebody; see the header.
#include "kinds/ai/circling.h"

#include "kinds/ai/pursuit.h"
#include "kinds/steering.h"

static void warn_not_character(SCMachineBase *m, int index, const Node *body, const SCMachineAction *action) {
	if (body) {
		action->complain(m, index,
				"%s is not a character body, and only a CharacterBody2D or CharacterBody3D can be moved this way. Put "
				"the machine on one, or pick one under Body.",
				name_of(body));
	}
}

// ---- Keep Distance ----

void SCKeepDistanceAction::_bind_methods() {
	using K = SCKeepDistanceAction;
	about<K>("Hold a sensible distance. Close in when too far, back off when too near, and stand still in between. "
			 "Without this, several enemies all walk into the same spot and end up inside each other and inside you. "
			 "It never holds a state up, so put it beside whatever else the state does, such as circling, watching or "
			 "waiting for an opening.");
	setting<&K::body_path>("The character. Leave empty for Self, the node this Machine works on.");
	setting<&K::target_variable>(
			"Keep away from whatever is in this variable instead of what the Perception node found.");
	setting<&K::no_closer_than>(
			distance(), "Any closer than this and it backs off. Measured along the floor, as it walks.");
	setting<&K::no_further_than>(
			distance(), "Any further than this and it closes in. Between the two it stands its ground.");
	setting<&K::spread>(distance(),
			"Vary the distance a little from one character to the next, so a group does not all stand on the same ring "
			"and shove each other. Each one picks its own amount within this when the state is entered. Zero puts them "
			"all at the same distance.");
	setting<&K::speed>(distance(), "How fast it moves either way.");
	setting<&K::speed_variable>("Read the speed from this variable instead.");
	setting<&K::settled_event>(
			"Event sent the first time it settles into the gap, often the cue to shoot. Also when a cliff or "
			"a wall keeps it from getting there.");
	steering_settings<K>("Turn it to face what it is keeping away from, even while walking backwards.", FALLS);
	ClassDB::bind_method(D_METHOD("_warn_not_character", "m", "index", "body"), &K::_warn_not_character);
	ClassDB::bind_method(D_METHOD("_warn_dealing", "m", "index", "body"), &K::_warn_dealing);
}

String SCKeepDistanceAction::_summary() const {
	return vformat("Keep %s to %s away", format_number(no_closer_than), format_number(no_further_than));
}

void SCKeepDistanceAction::_warn_not_character(SCMachineBase *m, int index, Node *body) {
	warn_not_character(m, index, body, this);
}
void SCKeepDistanceAction::_warn_dealing(SCMachineBase *m, int index, Node *body) {
	SCChaseAction::warn_dealing_with(m, index, body, target_variable, "Keep Distance");
}

// ---- Strafe Around ----

void SCStrafeAroundAction::_bind_methods() {
	using K = SCStrafeAroundAction;
	about<K>("Keep circling what it is dealing with. Two enemies circling opposite ways look like a pack hunting for "
			 "an opening. Put it beside Keep Distance. That one decides how far away, and this one decides where "
			 "round. It never holds a state up.");
	setting<&K::body_path>("The character. Leave empty for Self, the node this Machine works on.");
	setting<&K::target_variable>("Circle whatever is in this variable instead of what the Perception node found.");
	setting<&K::way>(
			choices<K::Way>({{"EITHER", "Either"}, {"CLOCKWISE", "Clockwise"}, {"ANTICLOCKWISE", "Anticlockwise"}}),
			"Which way round.");
	setting<&K::radius>(distance(),
			"How far out to circle. Zero keeps whatever distance it is already at, so use 0 beside Keep Distance.");
	setting<&K::speed>(distance(), "How fast it sidesteps.");
	setting<&K::speed_variable>("Read the speed from this variable instead.");
	setting<&K::change_direction_every>(seconds(),
			"Turn round and circle the other way every so many seconds, so it does not orbit like a moon. Zero keeps "
			"going one way.");
	setting<&K::random_extra>(seconds(),
			"Up to this many extra seconds before turning round, picked at random, so a pack does not turn in step.");
	steering_settings<K>("Keep facing what it is circling.", FALLS);
	ClassDB::bind_method(D_METHOD("_warn_not_character", "m", "index", "body"), &K::_warn_not_character);
	ClassDB::bind_method(D_METHOD("_warn_dealing", "m", "index", "body"), &K::_warn_dealing);
}

String SCStrafeAroundAction::_summary() const {
	return vformat("Circle it at %s", radius > 0 ? vformat("%s out", format_number(radius)) : format_number(speed));
}

void SCStrafeAroundAction::_warn_not_character(SCMachineBase *m, int index, Node *body) {
	warn_not_character(m, index, body, this);
}
void SCStrafeAroundAction::_warn_dealing(SCMachineBase *m, int index, Node *body) {
	SCChaseAction::warn_dealing_with(m, index, body, target_variable, "Strafe Around");
}
