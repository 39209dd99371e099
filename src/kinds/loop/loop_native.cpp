// What the loop actions do while a machine runs: one step of a walk for each visit of their state.
//
// Two states in a ring go through a whole list in one frame, which looks just like states that lead in a circle for ever.
// So each step tells the machine's guard against those that the walk has got on; but for a walk without an end, which is
// such a circle.
#include "design/settings.h"
#include "kinds/action_shapes.h"
#include "kinds/loop/loop.h"

#include <algorithm>
#include <climits>

namespace {

// ---- The count ----

int64_t steps_taken(SCMachineBase *machine, Object *action) {
	return whole_number(as_number(machine->get_value(SC_SETTING(action, progress_variable), 0)));
}

/// The same as a place in a list: another action may have written anything there.
int64_t next_place(SCMachineBase *machine, Object *action) {
	return std::max<int64_t>(steps_taken(machine, action), 0);
}

/// most: how many steps the whole walk has.
void take_step(SCMachineBase *machine, Object *action, int64_t taken, int64_t most, const StringName &event) {
	machine->set_value(SC_SETTING(action, progress_variable), taken);
	// A loop may lie in another one, and be walked for each of its steps.
	constexpr int64_t WALKS_IN_A_FRAME = 1000;
	if (most < INT_MAX) {
		machine->progress_made(action, (int)std::min<int64_t>(most * WALKS_IN_A_FRAME, INT_MAX));
	}
	machine->send_event(event);
}

void end_walk(SCMachineBase *machine, Object *action) {
	if ((bool)SC_SETTING(action, start_again_when_done)) {
		machine->set_value(SC_SETTING(action, progress_variable), 0);
	}
	machine->send_event(SC_SETTING(action, done_event));
}

// ---- For Each ----

struct ForEach final : SCNativeAction {
	using enum SCForEachAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		machine->finish(index);
		const Array items = list_of(machine, action, index);
		const int64_t count = items.size();
		int64_t place = next_place(machine, action);
		while (place < count && has_gone(items[place])) {
			place++;
		}
		if (place >= count) {
			end_walk(machine, action);
			return;
		}
		store(machine, SC_SETTING(action, store_item_in), items[place]);
		store(machine, SC_SETTING(action, store_index_in), place);
		take_step(machine, action, place + 1, count, SC_SETTING(action, next_event));
	}

private:
	/// Whoever falls in a battle has no turn any more.
	static bool has_gone(const Variant &item) {
		const Node *node = live_node(item);
		return node ? is_going(node) : is_freed(item);
	}

	static Array list_of(SCMachineBase *machine, Object *action, int index) {
		const StringName name = SC_SETTING(action, list_variable);
		const Variant held = machine->get_value(name);
		if (held.get_type() == Variant::ARRAY) {
			return held;
		}
		action->call(SC_NAME("_warn_for_each"), machine, index, machine->has_value(name) ? NO_LIST : NO_VARIABLE, held);
		return Array();
	}
};

// ---- Repeat ----

struct Repeat final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		machine->finish(index);
		const int64_t times = whole_number(
				number_or_variable(machine, SC_SETTING(action, times), SC_SETTING(action, times_variable)));
		const int64_t taken = steps_taken(machine, action);
		if (taken < times) {
			take_step(machine, action, taken + 1, times, SC_SETTING(action, again_event));
		} else {
			end_walk(machine, action);
		}
	}
};

// ---- Sequence ----

struct Sequence final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		machine->finish(index);
		const Array events = SC_SETTING(action, events);
		if (events.is_empty()) {
			action->call(SC_NAME("_warn_no_events"), machine, index);
			return;
		}
		int64_t place = next_place(machine, action);
		if (place >= events.size()) {
			if (!(bool)SC_SETTING(action, loop)) {
				machine->send_event(SC_SETTING(action, done_event));
				return;
			}
			place = 0;
		}
		take_step(machine, action, place + 1, events.size(), events[place]);
	}
};

} // namespace

SC_NATIVES(loops) {
	register_native_action<ForEach>("for_each");
	register_native_action<Repeat>("repeat");
	register_native_action<Sequence>("sequence");
}
