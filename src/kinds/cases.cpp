// Actions that send one of several events; see the header.
#include "kinds/cases.h"

#include "common/own_memory.h"

#include <optional>
#include <utility>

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

namespace {
struct LastChoice {
	std::optional<StringName> event;
	static constexpr bool OUTLASTS_SCENE = true;
	static void each(auto &&field) { field(SC_NAME("last"), &LastChoice::event); }
};
} // namespace

void SCChoosingAction::act(SCMachineBase *machine, Object *action, int index, double scale) {
	const StringName event = choose(machine, action, index);
	const std::optional<StringName> last = std::exchange(machine->memory<LastChoice>(index).event, event);
	if (last != event || !repeats(action) || !(bool)SC_SETTING(action, only_when_it_changes)) {
		// What it chooses as its state begins is no finding.
		machine->send_event_led_by(repeats(action) && last ? SCLedBy::OTHERS : SCLedBy::SENDER, event);
	}
}

StringName SCChoosingAction::event_of(Object *action, int64_t matched) {
	if (matched < 0) {
		return SC_SETTING(action, otherwise_event);
	}
	const Array events = SC_SETTING(action, events);
	return matched < events.size() ? StringName(events[matched]) : StringName();
}
