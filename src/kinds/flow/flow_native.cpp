// What the flow actions do while a machine runs: wait, send an event, change a variable.
#include "common/own_memory.h"
#include "kinds/action_shapes.h"
#include "kinds/boosts.h"
#include "kinds/flow/flow.h"
#include "kinds/kept_rest.h"
#include "sc_machine.h"

#include <godot_cpp/variant/utility_functions.hpp>

#include <cmath>

namespace {

// ---- Wait ----

struct Wait final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		const double seconds = SC_SETTING(action, seconds);
		const double random_extra = SC_SETTING(action, random_extra);
		const bool real_time = SC_SETTING(action, real_time);
		machine->finish_after(index, seconds + random_extra * UtilityFunctions::randf(), Callable(), real_time);
	}
};

// ---- Send Event ----

struct Beginning {
	/// In seconds of the state's time: when an event for every frame is sent first.
	double from = 0;

	static void each(auto &&field) { field(SC_NAME("from"), &Beginning::from); }
};

struct SendEvent final : SCNativeAction {
	using enum SCSendEventAction::Reach;
	using enum SCSendEventAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		const double delay = number_or_variable(machine, SC_SETTING(action, delay), SC_SETTING(action, delay_variable));
		if (runs_every_frame(action)) {
			machine->memory<Beginning>(index).from = machine->state_time() + delay;
			if (delay <= 0 && !machine->begins_again(index)) {
				send_now(machine, action, index);
			}
			return;
		}
		if (delay > 0) {
			const Callable later = Callable(action, SC_NAME("_send_later")).bind(machine, index);
			machine->finish_after(index, delay, later, false);
			return;
		}
		send_now(machine, action, index);
		machine->finish(index);
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		if (runs_every_frame(action) && machine->state_time() >= machine->memory<Beginning>(index).from) {
			send_now(machine, action, index);
		}
	}

	void run_later(SCMachineBase *machine, Object *action, int index, int phase) override {
		refresh_settings(machine, action);
		send_now(machine, action, index);
	}

private:
	static void send_now(SCMachineBase *machine, Object *action, int index) {
		const StringName event = SC_SETTING(action, event_name);
		if (event.is_empty()) {
			warn(machine, action, index, NO_EVENT);
			return;
		}
		const int64_t reach = SC_SETTING(action, reach);
		StringName group;
		if (reach == A_GROUP) {
			group = SC_SETTING(action, to_group);
			if (group.is_empty() && !machine->core_is_global_event(event)) {
				warn(machine, action, index, NO_GROUP);
				return;
			}
		}
		const Variant data = value_or_variable(machine, SC_SETTING(action, data), SC_SETTING(action, data_variable));
		if (Node *target = machine_target(machine)) {
			SCMachineBase::note_sender(event, target);
		}
		const SCMachineBase::Telling telling(machine, index);
		switch (reach) {
			case EVERY_MACHINE: machine->broadcast_everywhere(event, data); break;
			case A_NODE: send_to_node(machine, action, index, event, data); break;
			case A_GROUP: machine->call(SC_NAME("broadcast_event"), group, event, data); break;
			default: machine->send_event(event, data);
		}
	}

	static void send_to_node(
			SCMachineBase *machine, Object *action, int index, const StringName &event, const Variant &data) {
		Node *node = node_for_path(machine, SC_SETTING(action, to_node_path));
		if (!SCTelling(event).tell(node, data)) {
			warn(machine, action, index, node ? NO_MACHINE : NO_NODE, node);
		}
	}

	static void warn(SCMachineBase *machine, Object *action, int index, int which, Node *node = nullptr) {
		action->call(SC_NAME("_warn_send"), machine, index, which, node);
	}
};

// ---- Set Variable ----

struct SetVariable final : SCRepeatingAction {
	using enum SCSetVariableAction::Operation;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		if (StringName(SC_SETTING(action, variable_name)).is_empty()) {
			action->call(SC_NAME("_warn_nothing_picked"), machine, index);
		}
		SCRepeatingAction::enter(machine, action, index);
	}

	bool works_per_second(Object *action) const override {
		const int64_t operation = SC_SETTING(action, operation);
		return (operation == ADD || operation == SUBTRACT) && (bool)SC_SETTING(action, per_second);
	}

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const StringName name = SC_SETTING(action, variable_name);
		if (name.is_empty()) {
			return;
		}
		// Whoever sees the new value is led on by this machine.
		const SCMachineBase::Telling telling(machine, index);
		const SCPeek<Variant> value = SC_SETTING(action, value);
		if (works_per_second(action) && machine->get_value(name, Variant()).get_type() == Variant::INT) {
			const bool adds = (int64_t)SC_SETTING(action, operation) == ADD;
			grow(machine, index, name, value, adds ? scale : -scale);
			return;
		}
		const int64_t operation = SC_SETTING(action, operation);
		const bool calculates = operation == ADD || operation == SUBTRACT || operation == MULTIPLY;
		if (const Variant held = calculates ? machine->get_value(name) : Variant(); cannot_count(held)) {
			if (is_new_problem(machine, index, 0)) {
				action->call(SC_NAME("_warn_no_number"), machine, index, held);
			}
			return;
		}
		switch (operation) {
			case TOGGLE: machine->set_value(name, !is_truthy(machine->get_value(name, Variant()))); break;
			case ADD: machine->set_value(name, changed(machine, name, value, false, scale)); break;
			case SUBTRACT: machine->set_value(name, changed(machine, name, value, false, -scale)); break;
			case MULTIPLY: machine->set_value(name, changed(machine, name, value, true, 1)); break;
			default: set_beneath_changes(machine, name, as_typed_in(machine, name, value));
		}
	}

private:
	/// A number would wipe what it holds: a list, a table, or a text that is no number.
	static bool cannot_count(const Variant &held) {
		if (is_text(held)) {
			const String text = String(held).strip_edges();
			return !text.is_empty() && !text.is_valid_float();
		}
		const Variant::Type type = held.get_type();
		return type == Variant::ARRAY || type == Variant::DICTIONARY || type >= Variant::PACKED_BYTE_ARRAY;
	}

	/// The inspector starts with a float, and so 100 comes as 100.0, also for a variable of whole numbers.
	static Variant as_typed_in(SCMachineBase *machine, const StringName &name, const Variant &value) {
		const bool is_whole = value.get_type() == Variant::FLOAT && (double)value == std::floor((double)value);
		return is_whole ? number_for_variable(machine, name, value) : own_copy(value);
	}

	/// A whole number that changes by the second.
	static void grow(SCMachineBase *machine, int index, const StringName &name, const Variant &value, double seconds) {
		SCKeptRest &kept = machine->memory<SCKeptRest>(index);
		const Variant now = machine->get_value(name);
		const double exact = (double)now + kept.rest + (double)in_kind_of(now, value) * seconds;
		machine->set_value(name, kept.take_whole(true, exact));
	}

	/// What the variable becomes: multiplied by the value, or with factor times the value added.
	static Variant changed(
			SCMachineBase *machine, const StringName &name, const Variant &value, bool multiply, double factor) {
		const Variant current = machine->get_value(name, Variant());
		const auto combine = [&](auto a, decltype(a) b) { return multiply ? a * b : a + b * (real_t)factor; };
		const Variant operand = in_kind_of(current, value);
		switch (current.get_type()) {
			case Variant::VECTOR2:
			case Variant::VECTOR2I: return combine(to_vector2(current), operand);
			case Variant::VECTOR3:
			case Variant::VECTOR3I: return combine(to_vector3(current), operand);
			case Variant::COLOR: {
				const Color color = current;
				Color result = combine(color, operand);
				if (value.get_type() != Variant::COLOR) {
					result.a = color.a;
				}
				return result;
			}
			default: {
				const double number = as_number(current);
				return number_for_variable(
						machine, name, multiply ? number * (double)operand : number + (double)operand * factor);
			}
		}
	}
};

// ---- Print ----

struct Print final : SCRepeatingAction {
	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const Ref<SCMachineState> state = machine->running_state();
		Dictionary also;
		also["state"] = state.is_valid() ? String(state->state_name) : String("?");
		const String line = fill_in(SC_SETTING(action, text), machine, machine_target(machine), also);
		switch ((int64_t)SC_SETTING(action, level)) {
			case SCPrintAction::WARNING: UtilityFunctions::push_warning(line); break;
			case SCPrintAction::ERROR: UtilityFunctions::push_error(line); break;
			default: UtilityFunctions::print(line);
		}
	}
};

} // namespace

SC_NATIVES(flow) {
	register_native_action<Wait>("wait");
	register_native_action<SendEvent>("send_event");
	register_native_action<SetVariable>("set_variable");
	register_native_action<Print>("print");
}
