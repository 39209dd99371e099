// What keeps a number in bounds while a machine runs: a range that it may not leave, a meter that empties and fills.
#include "kinds/shapes.h"
#include "world/input.h"

#include <algorithm>

namespace {

// ---- Clamp ----

struct Clamp final : SCRepeatingAction {
	/// Where the value was after the last step.
	enum End { AT_MINIMUM = -1, BETWEEN = 0, AT_MAXIMUM = 1 };

	void enter(SCMachineBase *machine, Object *action, int index) override {
		machine->slot(index)[SC_NAME("end")] = BETWEEN;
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
		Dictionary memory = machine->slot(index);
		const bool is_new = (int64_t)memory[SC_NAME("end")] != end;
		memory[SC_NAME("end")] = end;

		const double kept = std::min(maximum, std::max(minimum, number));
		// A number in range stays as it is, since a very large int would lose digits on the way.
		if (kept != number || !is_number(held)) {
			machine->set_value(name, number_for_variable(machine, name, kept));
		}
		if (is_new && end != BETWEEN) {
			machine->send_event(
					end == AT_MINIMUM ? SC_SETTING(action, at_minimum_event) : SC_SETTING(action, at_maximum_event));
		}
	}
};

// ---- Stamina ----

struct Stamina final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		const StringName name = SC_SETTING(action, variable_name);
		Dictionary memory = machine->slot(index);
		memory[SC_NAME("rested")] = 0.0;
		memory[SC_NAME("whole")] = (bool)machine->call(SC_NAME("holds_whole"), name);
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
		Dictionary memory = machine->slot(index);
		const double most = SC_SETTING(action, most);
		const double before = level(machine->get_value(name), memory);
		const double after = next_level(action, memory, before, most, delta);
		// A full, empty or resting meter wakes nobody.
		if (after == before) {
			return;
		}
		const Variant written = (bool)memory[SC_NAME("whole")] ? Variant(nearest_whole(after)) : Variant(after);
		keep_exact_number(memory, after, written);
		machine->set_value(name, written);
		if (after <= 0 && before > 0) {
			machine->send_event(SC_SETTING(action, empty_event));
		} else if (after >= most && before < most) {
			machine->send_event(SC_SETTING(action, full_event));
		}
	}

private:
	/// What the variable holds, with the fraction that a whole number has no room for, unless somebody else wrote it.
	static double level(const Variant &held, const Dictionary &memory) {
		// Somebody's direction or place isn't a meter to be used up.
		return is_vector(held) ? 0 : exact_number(memory, held);
	}

	static double next_level(Object *action, Dictionary memory, double before, double most, double delta) {
		if (is_spending(action)) {
			memory[SC_NAME("rested")] = 0.0;
			return std::max(before - (double)SC_SETTING(action, drain_rate) * delta, 0.0);
		}
		const double rate = SC_SETTING(action, recover_rate);
		if (rate <= 0) {
			return before;
		}
		const double rested = (double)memory[SC_NAME("rested")] + delta;
		memory[SC_NAME("rested")] = rested;
		return rested >= (double)SC_SETTING(action, rests_first) ? std::min(before + rate * delta, most) : before;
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
