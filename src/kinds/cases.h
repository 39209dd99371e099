// Actions that send one of several events: a list of cases, the event of each beside it, and one event for none of them.
#pragma once

#include "kinds/action_shapes.h"

// ---- For the kinds ----

/// "enemy → HIT, else → MISSED"; empty without any. before: what stands before each case.
String cases_in_line(
		const Array &cases, const Array &events, const StringName &otherwise_event, const char *before = "");
/// What the editor says when the two lists aren't equally long, added to its list. each: "case", "group".
void add_count_problem(PackedStringArray &r_problems, const Array &cases, const Array &events, const char *each);

// ---- For the implementations ----

/// Sends what it chooses. Run every frame, it can keep quiet until that changes (only_when_it_changes).
struct SCChoosingAction : SCRepeatingAction {
	/// The event to send; empty for none.
	virtual StringName choose(SCMachineBase *machine, Object *action, int index) = 0;

	void act(SCMachineBase *machine, Object *action, int index, double scale) final;

protected:
	/// The event beside the case at this place, that for none at -1, and an empty one where there is none.
	static StringName event_of(Object *action, int64_t matched);
};
