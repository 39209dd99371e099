// The kinds that tell others; see the header.
#include "kinds/ai/alarms.h"

#include "kinds/ai/pursuit.h"

// ---- Alert Allies ----

void SCAlertAlliesAction::_bind_methods() {
	using K = SCAlertAlliesAction;
	about<K>(
			"Tell the others. One guard spots you and the whole room comes. It does two things to every ally in range. "
			"It hands them the target directly, so their own Perception node knows who without having to see them "
			"first, and sends them an event so their machines can react. Either alone is useful, and both together "
			"mean an alerted ally starts chasing immediately.");
	setting<&K::body_path>("The character raising the alarm. Leave empty for Self, the node this Machine works on.");
	setting<&K::ally_group>("The group of its friends, who hear the alarm." SC_JOIN_GROUP);
	setting<&K::within>(distance(), "Only tell friends this close. Zero tells every one of them, wherever they are.");
	setting<&K::within_variable>("Read the distance from this variable instead.");
	setting<&K::target_variable>(
			"Tell them about whatever is in this variable instead of what the Perception node found.");
	setting<&K::event_name>(
			"The event sent to each of them. Their machines take it like any other event, carrying who it is about.");
	setting<&K::give_them_the_target>(
			"Hand them the target directly, so their own Perception node knows who without having to see them first. "
			"With it, an alerted ally starts chasing straight away. Where there is no target, as when somebody has "
			"only heard a bottle, an ally loses it at once, and Search Last Known goes to where that was.");
	setting<&K::store_count_in>(
			"Store how many were told (friends with a Machine or a Perception node to hear it), so the template can do "
			"something different when nobody answered.");
	setting<&K::nobody_event>("Event sent when there was nobody in range to tell.");
	ClassDB::bind_method(D_METHOD("_warn_dealing", "m", "index", "body"), &K::_warn_dealing);
	ClassDB::bind_method(D_METHOD("_warn_deaf", "m", "index", "deaf"), &K::_warn_deaf);
}

String SCAlertAlliesAction::_summary() const { return vformat("Tell the %s", ally_group); }

void SCAlertAlliesAction::_warn_dealing(SCMachineBase *m, int index, Node *body) {
	SCChaseAction::warn_dealing_with(m, index, body, target_variable, "Alert Allies");
}

void SCAlertAlliesAction::_warn_deaf(SCMachineBase *m, int index, const PackedStringArray &deaf) {
	constexpr int64_t NAMED = 3;
	const String others = deaf.size() > NAMED ? " and others" : "";
	complain(m, index,
			"%s in reach, but with no Machine to take %s (and no Perception to hand the target to), so nobody heard.",
			String(", ").join(deaf.slice(0, NAMED)) + others, event_name);
}

// ---- Make Noise ----

void SCMakeNoiseAction::_bind_methods() {
	using K = SCMakeNoiseAction;
	about<K>(
			"Make a noise that characters hear, such as a gunshot, a bottle thrown to smash round a corner, a door "
			"slammed, an alarm bell or footsteps on a creaking floor. Every character with a Perception node within "
			"Max Distance, and within its own Hearing Range, hears it, through walls and whichever way it faces, and "
			"its machine is sent HEARD carrying where the noise was, so a guard can go and look. A Perception with "
			"Hearing Range 0 is deaf. A character that hears it while it sees no target of its own remembers the "
			"place, so Search Last Known goes there. One that searches already goes on to the new place only with a "
			"transition on HEARD that leads back to its searching state. The noise itself makes no sound, so play one "
			"beside it with Play Sound At Position. Alert Allies is the one for a guard telling its friends who it has "
			"seen.");
	setting<&K::at>(choices<K::At>({{"A_NODE", "A Node"}, {"A_PLACE", "A Place"}}), "Where the noise is.");
	setting<&K::at_node_path>("The node the noise comes from. Leave empty for Self, the node this Machine works on.")
			.shown_for<&K::at>({A_NODE});
	setting<&K::place>(anything(Variant::VECTOR3),
			"Where the noise is, in the world. Two numbers in a 2D game, three in a 3D one.")
			.shown_for<&K::at>({A_PLACE});
	setting<&K::max_distance>(distance(),
			"How far the noise carries. Every character with a Perception node this close, and within its own Hearing "
			"Range, hears it. In metres in 3D and pixels in 2D, the way an AudioStreamPlayer's own Max Distance is "
			"measured.");
	setting<&K::only_group>("Only those in this group hear it, such as the guards. Empty lets every character with a "
							"Perception node hear it." SC_JOIN_GROUP);
	setting<&K::heard_event>("The event each one that hears it is sent, carrying where the noise was.");
	setting<&K::store_count_in>(
			"A number variable given how many heard it, so nobody hearing can be told apart. Empty keeps nothing.");
	ClassDB::bind_method(D_METHOD("_warn_noise", "m", "index", "which", "deaf"), &K::_warn_noise);
}

TypedArray<StringName> SCMakeNoiseAction::_optional_names() const {
	return Array::make(SC_NAME("only_group"), SC_NAME("store_count_in"));
}

String SCMakeNoiseAction::_summary() const {
	const String where = at == A_NODE ? "at " + name_in_line(at_node_path) : String("at a place");
	const String who = only_group.is_empty() ? String("anyone") : vformat("the %s", only_group);
	return vformat("Make a noise %s that %s within %s hears, sending %s", where, who, format_number(max_distance),
			name_or_pick_one(heard_event));
}

void SCMakeNoiseAction::_warn_noise(SCMachineBase *m, int index, int which, const PackedStringArray &deaf) {
	if (which == NO_NODE) {
		complain(m, index,
				"there is no node in the world to make the noise at. Pick one under At Node, such as the gun, or "
				"choose A Place.");
	} else if (which == NO_DISTANCE) {
		complain(m, index, "Max Distance is %s, so nobody can hear it. Give it how far the noise carries.",
				format_number(max_distance));
	} else {
		complain(m, index,
				"%s would hear it, but %s Perception has Hearing Range 0, which is deaf. Give it a Hearing Range.",
				String(", ").join(deaf), deaf.size() == 1 ? "its" : "their");
	}
}
