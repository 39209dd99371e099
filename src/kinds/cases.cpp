// Actions that send one of several events; see the header.
#include "kinds/cases.h"

String cases_in_line(const Array &cases, const Array &events, const StringName &otherwise_event, const char *before) {
	PackedStringArray parts;
	for (int64_t i = 0; i < cases.size(); i++) {
		parts.push_back(vformat(U"%s%s → %s", before, cases[i], i < events.size() ? String(events[i]) : String("?")));
	}
	if (!otherwise_event.is_empty()) {
		parts.push_back(vformat(U"else → %s", otherwise_event));
	}
	return String(", ").join(parts);
}

void add_count_problem(PackedStringArray &r_problems, const Array &cases, const Array &events, const char *each) {
	if (cases.size() != events.size()) {
		r_problems.push_back(vformat(
				"it has %d %ss and %d events, so give each %s its event", cases.size(), each, events.size(), each));
	}
}

void SCChoosingAction::enter(SCMachineBase *machine, Object *action, int index) {
	machine->slot(index)[SC_NAME("last")] = Variant();
	SCRepeatingAction::enter(machine, action, index);
}

void SCChoosingAction::act(SCMachineBase *machine, Object *action, int index, double scale) {
	const StringName event = choose(machine, action, index);
	Dictionary memory = machine->slot(index);
	if (repeats(action) && (bool)SC_SETTING(action, only_when_it_changes) &&
			memory[SC_NAME("last")] == Variant(event)) {
		return;
	}
	memory[SC_NAME("last")] = event;
	machine->send_event(event);
}

StringName SCChoosingAction::event_of(Object *action, int64_t matched) {
	if (matched < 0) {
		return SC_SETTING(action, otherwise_event);
	}
	const Array events = SC_SETTING(action, events);
	return matched < events.size() ? StringName(events[matched]) : StringName();
}
