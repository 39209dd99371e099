// The data kinds that keep a number in bounds; see the header.
#include "kinds/data/limits.h"

// ---- Clamp ----

void SCClampAction::_bind_methods() {
	using K = SCClampAction;
	about<K>("Keep a variable inside a range, and optionally send an event when it hits an end, such as a health bar "
			 "that cannot go below zero or a score capped at a maximum.");
	setting<&K::variable_name>("The variable to keep in range.");
	setting<&K::minimum>("The lowest it may be.");
	setting<&K::maximum>("The highest it may be.");
	setting<&K::at_minimum_event>("Sent when the value is at or below the lowest. Empty sends nothing.");
	setting<&K::at_maximum_event>("Sent when the value is at or above the highest. Empty sends nothing.");
	ClassDB::bind_method(D_METHOD("_warn_no_variable", "m", "index"), &K::_warn_no_variable);
	ClassDB::bind_method(D_METHOD("_warn_upside_down", "m", "index"), &K::_warn_upside_down);
}

String SCClampAction::_summary() const {
	return vformat("Keep %s between %s and %s", variable_name, number(minimum), number(maximum));
}

PackedStringArray SCClampAction::_variables_to_watch() const {
	if (!repeats() || variable_name.is_empty()) {
		return PackedStringArray();
	}
	// A limit that moves can leave the value outside as well.
	return filled_in(
			{variable_name, from_variables.get("minimum", StringName()), from_variables.get("maximum", StringName())});
}

void SCClampAction::_warn_no_variable(SCMachineBase *m, int index) {
	complain(m, index, " has no variable picked to keep in range, so nothing was kept. Pick one beside Variable Name.");
}

void SCClampAction::_warn_upside_down(SCMachineBase *m, int index) {
	complain(m, index, "Minimum %s is above Maximum %s, so %s is held at %s whatever it is. Swap them round.",
			number(minimum), number(maximum), variable_name, number(maximum));
}

// ---- Stamina ----

void SCStaminaAction::_bind_methods() {
	using K = SCStaminaAction;
	about<K>(
			"Keep a meter that empties while something is being done and fills up again while it is not. Think of "
			"stamina for running, breath underwater, a shield that holds only so long, a boost with a limited tank, or "
			"a torch that runs down. It keeps one variable between zero and the amount you give it, so the rest of the "
			"template reads that variable like any other. Show it on a bar with Set Value, ask about it with a Check, "
			"and leave the state when it runs out. It never holds a state up. Put it in whatever state is doing the "
			"spending - the sprint, the swim, the block - and it drains there. Put it in the states that are not, and "
			"it fills there.");
	setting<&K::variable_name>(
			"The variable the meter is kept in. It is made if the template has not got one." SC_INT_IS_ROUNDED);
	setting<&K::most>(range("0.01,1000,0.01,or_greater,hide_slider"),
			"How full a full meter is. It never goes above this or below zero.");
	setting<&K::spends_here>(
			"Untick this for a state that only lets the meter come back, such as resting, walking or standing about. "
			"Ticked, the state spends, and most states that use it do.");
	setting<&K::drains_while_held>(
			"Drain only while this control is held, so one state can both spend and recover. Empty drains for as long "
			"as the state runs, the common setup.")
			.shown_for<&K::spends_here>({true});
	setting<&K::drain_rate>(
			range("0,100,0.01,or_greater,hide_slider"), "How much it empties by each second while it is being spent.")
			.shown_for<&K::spends_here>({true});
	setting<&K::recover_rate>(range("0,100,0.01,or_greater,hide_slider"),
			"How much it fills by each second while it is not. Zero never recovers here, for a tank only a pickup "
			"refills.");
	setting<&K::rests_first>(seconds(),
			"Wait this long after the last of the spending before it starts filling again, in seconds. A moment here "
			"is what stops a player tapping the button to keep a full meter.")
			.shown_if([](const K &k) { return k.recover_rate > 0; });
	setting<&K::empty_event>(
			"Event sent the moment it reaches zero. Leave the state on this to stop the sprint, the swim or the block. "
			"Empty sends nothing.");
	setting<&K::full_event>("Event sent the moment it is full again. Empty sends nothing.");
	ClassDB::bind_method(D_METHOD("brought_starting_value", "_setting"), &K::brought_starting_value);
	ClassDB::bind_method(D_METHOD("_warn_stamina", "m", "index"), &K::_warn_stamina);
}

String SCStaminaAction::_summary() const {
	if (!spends_here) {
		return vformat("Let %s come back at %s a second", variable_name, number(recover_rate));
	}
	return drains_while_held.is_empty() ? vformat("Spend %s at %s a second", variable_name, number(drain_rate))
										: vformat("Spend %s while %s is held", variable_name, drains_while_held);
}

PackedStringArray SCStaminaAction::_variables_read() const { return {}; }

PackedStringArray SCStaminaAction::_variables_written() const { return filled_in({variable_name}); }

void SCStaminaAction::_warn_stamina(SCMachineBase *m, int index) {
	complain(m, index, "no variable is named, so there is no meter to keep.");
}
