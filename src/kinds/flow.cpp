// The flow kinds; see the header.
#include "flow.h"

SC_KIND_CLASS(SCWaitAction);

// ---- Wait ----

void SCWaitAction::_bind_methods() {
	using K = SCWaitAction;
	about<K>("Wait a number of seconds, then finish. With no other action in the state, a transition on FINISHED makes "
			 "a "
			 "simple delay.");
	setting<&K::seconds>("seconds", SC::seconds(), "How long to wait before finishing, in seconds.");
	setting<&K::random_extra>(
			"random_extra", SC::seconds(), "Up to this many extra seconds, picked at random each time.");
	setting<&K::real_time>("real_time",
			"Count real seconds, whatever speed the game runs at. Tick it for a hit stop. With Set Time Scale at 0 the "
			"game "
			"is frozen, and a wait counting the game's own time would never end.");
}

String SCWaitAction::_summary() const {
	const char *clock = real_time ? " of real time" : "";
	return random_extra > 0 ? vformat("Wait %s to %s s%s", number(seconds), number(seconds + random_extra), clock)
							: vformat("Wait %s s%s", number(seconds), clock);
}

bool SCWaitAction::_finishes_as_it_starts() const {
	// A variable may hold more than what is typed in.
	return seconds <= 0 && random_extra <= 0 && is_typed_in("seconds") && is_typed_in("random_extra");
}
