// The Timer kind; see the header.
#include "kinds/flow/timer.h"

void SCTimerAction::_bind_methods() {
	using K = SCTimerAction;
	about<K>("Count a variable down in game time and send an event when it reaches zero, for a round timer, a fuse, or "
			 "a power-up wearing off. Or count it up from zero, as a stopwatch for how long a level took. It follows "
			 "the game's speed, so a slow-motion moment slows the count too, and a paused game holds it.");
	setting<&K::variable_name>(
			"The variable counted down. It starts at Seconds unless it still has time left from before.");
	setting<&K::seconds>(range("0,600,0.001,or_greater,suffix:s,hide_slider"), "What it starts at, in seconds.");
	setting<&K::restart_each_time>(
			"Start from Seconds every time the state is entered. Off carries on from the time left over from last "
			"time, and starts from Seconds when there is none.");
	setting<&K::finished_event>("Sent when it reaches zero, or when counting up, when it reaches Seconds.");
	setting<&K::count_up>(
			"Count up from zero, like a stopwatch, to get the time a level has taken. It stops at Seconds and sends "
			"Finished Event there. 0 counts for as long as the state runs.");
	ClassDB::bind_method(D_METHOD("_warn_no_variable", "m", "index"), &K::_warn_no_variable);
	ClassDB::bind_method(D_METHOD("_warn_another", "m", "index", "shared"), &K::_warn_another);
}

String SCTimerAction::_summary() const {
	if (!count_up) {
		return vformat("Count %s down from %s s", variable_name, number(seconds));
	}
	return vformat("Count %s up%s", variable_name, seconds > 0 ? vformat(" to %s s", number(seconds)) : String());
}

String SCTimerAction::_holds_its_state() const {
	const bool counts_for_ever = count_up && seconds <= 0 && is_typed_in("count_up") && is_typed_in("seconds");
	return counts_for_ever ? "Set Seconds to more than 0, or leave the state on another event" : "";
}

PackedStringArray SCTimerAction::_variables_read() const { return {}; }

PackedStringArray SCTimerAction::_variables_written() const { return filled_in({variable_name}); }

void SCTimerAction::_warn_no_variable(SCMachineBase *m, int index) {
	complain(m, index,
			" has no Variable Name, so the time is kept nowhere to show or check. It still counts. Type a name beside "
			"Variable Name.");
}

void SCTimerAction::_warn_another(SCMachineBase *m, int index, const StringName &shared) {
	complain(m, index,
			"another Timer runs at the same time and has %s, too, so one ends the other. Give each a Variable Name and "
			"a Finished Event of its own.",
			shared);
}
