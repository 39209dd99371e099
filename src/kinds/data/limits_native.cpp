// What keeps a number in bounds while a machine runs: a range that it may not leave, a meter that empties and fills.
#include "common/own_memory.h"
#include "kinds/action_shapes.h"
#include "kinds/boosts.h"
#include "world/input.h"

#include <algorithm>
#include <utility>

namespace {

// ---- Clamp ----

enum End { AT_MINIMUM = -1, BETWEEN = 0, AT_MAXIMUM = 1 };

struct LastStep {
	/// Where the value was after it, as an End.
	int64_t end = BETWEEN;

	static void each(auto &&field) { field(SC_NAME("end"), &LastStep::end); }
};

struct Clamp final : SCRepeatingAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		machine->memory<LastStep>(index).end = BETWEEN;
		SCRepeatingAction::enter(machine, action, index);
	}

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const StringName name = SC_SETTING(action, variable_name);
		if (name.is_empty()) {
			action->call(SC_NAME("_warn_no_variable"), machine, index);
			return;
		}
		const Variant held = machine->get_value(name);
		if (is_null_or_freed(held)) {
			return;
		}
		const double minimum = SC_SETTING(action, minimum);
		const double maximum = SC_SETTING(action, maximum);
		if (minimum > maximum) {
			action->call(SC_NAME("_warn_upside_down"), machine, index);
		}
		const double number = as_number(held);
		const End end = number <= minimum ? AT_MINIMUM : number >= maximum ? AT_MAXIMUM : BETWEEN;
		// The write below wakes this action again, which must find the end as told.
		const bool is_new = std::exchange(machine->memory<LastStep>(index).end, end) != end;

		keep_within(machine, name, minimum, maximum);
		if (is_new && end != BETWEEN) {
			machine->send_event(
					end == AT_MINIMUM ? SC_SETTING(action, at_minimum_event) : SC_SETTING(action, at_maximum_event));
		}
	}
};

// ---- Stamina ----

struct Meter : SCExactNumber {
	/// In seconds, since it was last spent.
	double rested = 0;
	/// The variable is for whole numbers.
	bool whole = false;
	/// Whoever spends what isn't there was told so.
	bool told_empty = false;

	static void each(auto &&field) {
		field(SC_NAME("exact"), &Meter::exact);
		field(SC_NAME("wrote"), &Meter::wrote);
		field(SC_NAME("rested"), &Meter::rested);
		field(SC_NAME("whole"), &Meter::whole);
	}
};

struct Stamina final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		const StringName name = SC_SETTING(action, variable_name);
		Meter &meter = machine->memory<Meter>(index);
		meter.rested = 0;
		meter.whole = machine->call(SC_NAME("holds_whole"), name);
		if (name.is_empty()) {
			action->call(SC_NAME("_warn_stamina"), machine, index);
		} else if (machine->get_value(name).get_type() == Variant::NIL) {
			machine->set_value(name, (double)SC_SETTING(action, most));
		}
		machine->finish(index);
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		const StringName name = SC_SETTING(action, variable_name);
		if (name.is_empty()) {
			return;
		}
		Meter &meter = machine->memory<Meter>(index);
		const double most = SC_SETTING(action, most);
		const double before = level(machine->get_value(name), meter);
		const double after = next_level(action, meter, before, most, delta);
		meter.told_empty = meter.told_empty && after <= 0;
		if (after == before) {
			// A full, empty or resting meter wakes nobody, but one that is empty as somebody begins to spend.
			if (after <= 0 && !meter.told_empty && is_spending(action)) {
				meter.told_empty = true;
				machine->send_event(SC_SETTING(action, empty_event));
			}
			return;
		}
		meter.told_empty = after <= 0;
		const Variant written = meter.whole ? Variant(nearest_whole(after)) : Variant(after);
		meter.exact = after;
		meter.wrote = written;
		machine->set_value(name, written);
		if (after <= 0 && before > 0) {
			machine->send_event(SC_SETTING(action, empty_event));
		} else if (after >= most && before < most) {
			machine->send_event(SC_SETTING(action, full_event));
		}
	}

private:
	/// What the variable holds, with the fraction that a whole number has no room for, unless somebody else wrote it.
	static double level(const Variant &held, const Meter &meter) {
		// Somebody's direction or place isn't a meter to be used up.
		return is_vector(held) ? 0 : meter.behind(held);
	}

	static double next_level(Object *action, Meter &meter, double before, double most, double delta) {
		if (is_spending(action)) {
			meter.rested = 0;
			return std::max(before - (double)SC_SETTING(action, drain_rate) * delta, 0.0);
		}
		const double rate = SC_SETTING(action, recover_rate);
		if (rate <= 0) {
			return before;
		}
		meter.rested += delta;
		return meter.rested >= (double)SC_SETTING(action, rests_first) ? std::min(before + rate * delta, most) : before;
	}

	static bool is_spending(Object *action) {
		if (!(bool)SC_SETTING(action, spends_here)) {
			return false;
		}
		const StringName control = SC_SETTING(action, drains_while_held);
		return control.is_empty() || input_is_held(control);
	}
};

} // namespace

SC_NATIVES(data_limits) {
	register_native_action<Clamp>("clamp");
	register_native_action<Stamina>("stamina");
}
