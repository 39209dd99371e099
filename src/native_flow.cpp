// What the flow actions do while a machine runs: wait, send an event, change a variable, ask a question.
#include "kinds/flow.h"
#include "sc_fast_lane.h"
#include "sc_machine_base.h"
#include "sc_native_actions.h"
#include "sc_values.h"

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

using namespace godot;

// ---- Wait ----

struct Wait final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		const double seconds = SC_SETTING(action, seconds);
		const double random_extra = SC_SETTING(action, random_extra);
		const bool real_time = SC_SETTING(action, real_time);
		// The random part is drawn once, on entering: seconds 1, random_extra 0.5 and a roll of
		// 0.4 make a wait of 1.2. The empty Callable means that nothing is run when the time is
		// up.
		machine->finish_after(index, seconds + random_extra * UtilityFunctions::randf(), Callable(), real_time);
	}
};

// ---- Send Event ----

struct SendEvent final : SCNativeAction {
	using enum SCSendEventAction::Reach;
	/// The problems that the kind has words for.
	enum Problem { NO_EVENT, NO_GROUP, NO_NODE, NO_MACHINE };

	// There are three ways through: an action for every frame sends from update and never finishes
	// here, a delayed one is handed to finish_after, and a plain one sends and finishes at once.
	void enter(SCMachineBase *machine, Object *action, int index) override {
		const double delay = number_or_variable(machine, SC_SETTING(action, delay), SC_SETTING(action, delay_variable));
		if (runs_every_frame(action)) {
			// The state time from which update may send: entered at 0.5 with a delay of 1, that is
			// 1.5. The delay is read once and holds for the visit.
			machine->slot(index)[SC_NAME("from")] = machine->state_time() + delay;
			if (delay <= 0) {
				send_now(machine, action, index);
			}
			return;
		}
		if (delay > 0) {
			// The machine and the index are bound, since the action itself doesn't know for which
			// machine it is running when the time is up.
			const Callable later = Callable(action, SC_NAME("_send_later")).bind(machine, index);
			machine->finish_after(index, delay, later, false);
			return;
		}
		send_now(machine, action, index);
		machine->finish(index);
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		if (runs_every_frame(action) &&
				machine->state_time() >= (double)machine->slot(index).get(SC_NAME("from"), 0.0)) {
			send_now(machine, action, index);
		}
	}

	void run_later(SCMachineBase *machine, Object *action, int index, int phase) override {
		// Time has passed since enter, so the settings are refreshed before send_now reads them.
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
			// A global event may go without a group; any other event for a group needs one, and
			// isn't sent without it.
			if (group.is_empty() && !machine->core_is_global_event(event)) {
				warn(machine, action, index, NO_GROUP);
				return;
			}
		}
		// The data is read at the moment of sending, so a delayed event carries what the variable
		// holds then, not what it held when the delay began.
		const Variant data = value_or_variable(machine, SC_SETTING(action, data), SC_SETTING(action, data_variable));
		// The sender is noted before the event goes out, because a receiver may already react to
		// it during the calls below.
		if (Node *target = machine_target(machine)) {
			SCMachineBase::note_sender(event, target);
		}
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
		const Variant found = machine->call(SC_NAME("machine_of_or_above"), node);
		if (SCMachineBase *other = Object::cast_to<SCMachineBase>(found.get_validated_object())) {
			other->send_event(event, data);
		} else {
			// The two problems are told apart by the node: if there is one, it has no machine on
			// or above it; if not, the path led nowhere.
			warn(machine, action, index, node ? NO_MACHINE : NO_NODE, node);
		}
	}

	static void warn(SCMachineBase *machine, Object *action, int index, Problem which, Node *node = nullptr) {
		action->call(SC_NAME("_warn_send"), machine, index, (int)which, node);
	}
};

// ---- Set Variable ----

struct SetVariable final : SCNativeAction {
	using enum SCSetVariableAction::Operation;

	// A one-time change is applied and finished here. An action for every frame stays unfinished,
	// and without a picked variable a one-time action warns but still finishes.
	void enter(SCMachineBase *machine, Object *action, int index) override {
		const bool every_frame = runs_every_frame(action);
		if (StringName(SC_SETTING(action, variable_name)).is_empty()) {
			action->call(SC_NAME("_warn_nothing_picked"), machine, index);
		} else if (every_frame && works_per_second(action)) {
			// A change per second is left wholly to update. Applied here with a scale of 1, adding
			// 10 per second would put a whole second's worth on top at the start.
			return;
		} else {
			apply(machine, action, 1);
		}
		if (!every_frame) {
			machine->finish(index);
		}
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		if (runs_every_frame(action) && !StringName(SC_SETTING(action, variable_name)).is_empty()) {
			// Adding 10 per second with a delta of 0.1 adds 1 in this update; without per_second
			// it adds the full 10 each time.
			apply(machine, action, works_per_second(action) ? delta : 1);
		}
	}

private:
	static bool works_per_second(Object *action) {
		const int64_t operation = SC_SETTING(action, operation);
		// Only adding and subtracting can be spread over time; for the other operations the
		// setting is ignored.
		return (operation == ADD || operation == SUBTRACT) && (bool)SC_SETTING(action, per_second);
	}

	static void apply(SCMachineBase *machine, Object *action, double scale) {
		const StringName name = SC_SETTING(action, variable_name);
		const Variant value = SC_SETTING(action, value);
		switch ((int64_t)SC_SETTING(action, operation)) {
			case TOGGLE: machine->set_value(name, !is_truthy(machine->get_value(name, Variant()))); break;
			case ADD: machine->set_value(name, changed(machine, name, value, false, scale)); break;
			// Subtracting is adding with the sign turned: a value of 4 at a scale of 0.5 changes
			// the variable by -2.
			case SUBTRACT: machine->set_value(name, changed(machine, name, value, false, -scale)); break;
			case MULTIPLY: machine->set_value(name, changed(machine, name, value, true, 1)); break;
			// Lists and dictionaries are shared by reference, so without a copy a later change to
			// the variable would reach into the action's own setting.
			default: machine->set_value(name, own_copy(value));
		}
	}

	/// What the variable becomes: multiplied by the value, or with factor times the value added.
	static Variant changed(
			SCMachineBase *machine, const StringName &name, const Variant &value, bool multiply, double factor) {
		const Variant current = machine->get_value(name, Variant());
		// The second operand takes the type of the first, which makes the Variant convert to it.
		// Adding (4, 0) to (1, 2) with a factor of 0.5 gives (3, 2). The factor is not used when
		// multiplying.
		const auto combine = [&](auto a, decltype(a) b) { return multiply ? a * b : a + b * (real_t)factor; };
		const Variant operand = in_kind_of(current, value);
		switch (current.get_type()) {
			case Variant::VECTOR2:
			// Whole-number vectors are worked out with fractions, so that small steps per frame
			// aren't cut to 0 during the sum.
			case Variant::VECTOR2I: return combine(to_vector2(current), operand);
			case Variant::VECTOR3:
			case Variant::VECTOR3I: return combine(to_vector3(current), operand);
			case Variant::COLOR: {
				const Color color = current;
				Color result = combine(color, operand);
				// Only a colour may change the alpha. Multiplying by the number 0.5 darkens the
				// colour but leaves it as opaque as it was.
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

// ---- Check ----

struct Check final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		// The Variant is kept in a local so that the value it holds stays referenced while the
		// bare pointer is in use.
		const Variant held = SC_SETTING(action, condition);
		Object *condition = held.get_validated_object();
		if (!runs_every_frame(action)) {
			ask_once(machine, action, condition, index);
			return;
		}
		ask_and_send(machine, action, condition, index, true);
		// The first answer is sent before any resting, since both ways of resting start from the
		// remembered answer. The fast lane is tried only here, and only for a condition that can't
		// rest by signals.
		if (condition && (bool)SC_SETTING(condition, can_rest)) {
			rest_if_false(machine, action, condition, index);
		} else if (condition) {
			try_fast_lane(machine, action, condition, index);
		}
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		const Variant held = SC_SETTING(action, condition);
		Object *condition = held.get_validated_object();
		if (!runs_every_frame(action)) {
			// A one-time check is still open here only if it had to wait for other actions; once
			// finished, it must not ask again.
			if (!machine->is_finished(index)) {
				ask_once(machine, action, condition, index);
			}
			return;
		}
		ask_and_send(machine, action, condition, index, true);
		// A check that was woken and got another no goes back to rest here.
		if (condition && (bool)SC_SETTING(condition, can_rest)) {
			rest_if_false(machine, action, condition, index);
		}
	}

private:
	static bool must_wait(SCMachineBase *machine, Object *condition, int index) {
		// The check leaves itself out, as it is unfinished while it waits and would block itself.
		// Without a condition there is no waiting, so the warning comes at once.
		return condition && (bool)SC_SETTING(condition, wait_for_actions) && !machine->actions_done_except(index);
	}

	static void ask_once(SCMachineBase *machine, Object *action, Object *condition, int index) {
		if (must_wait(machine, condition, index)) {
			return;
		}
		ask_and_send(machine, action, condition, index, false);
		machine->finish(index);
	}

	static void ask_and_send(SCMachineBase *machine, Object *action, Object *condition, int index, bool every_frame) {
		if (!condition) {
			action->call(SC_NAME("_warn_no_question"), machine, index);
			return;
		}
		if (must_wait(machine, condition, index)) {
			return;
		}
		// The condition keeps its memory in this same dictionary. That is why the key below is
		// check_last: check_variable_changed already uses last.
		Dictionary memory = machine->slot(index);
		const bool answer = machine->ask(condition, index, memory);
		if (const StringName store_in = SC_SETTING(action, store_in); !store_in.is_empty()) {
			machine->set_value(store_in, answer);
			// Storing the answer can make the machine leave the state, and then neither the memory
			// nor the event is of use to this visit.
			if (!machine->still_here()) {
				return;
			}
		}
		const Variant last = memory.get(SC_NAME("check_last"), Variant());
		// The first answer of a visit has nothing before it and is sent even if it is a no. With
		// only_when_it_changes, the answers no, no, yes send the false event, nothing, then the
		// true event.
		if (last.get_type() == Variant::BOOL && (bool)last == answer) {
			if (every_frame && (bool)SC_SETTING(action, only_when_it_changes)) {
				return;
			}
		} else {
			memory[SC_NAME("check_last")] = answer;
		}
		machine->send_event(answer ? SC_SETTING(action, true_event) : SC_SETTING(action, false_event), Variant());
	}

	/// After a no, there is nothing to ask until one of the condition's signals fires.
	static void rest_if_false(SCMachineBase *machine, Object *action, Object *condition, int index) {
		// Without only_when_it_changes the false event is due at every question, so the check
		// can't stop asking.
		if (!(bool)SC_SETTING(action, only_when_it_changes) || (bool)SC_SETTING(condition, wait_for_actions) ||
				!machine->still_here()) {
			return;
		}
		const Variant last = machine->slot(index).get(SC_NAME("check_last"), Variant());
		// Only a no that was really given leads to rest; if the question wasn't asked yet or the
		// last answer was yes, asking goes on.
		if (last.get_type() != Variant::BOOL || (bool)last) {
			return;
		}
		const Array wakers = condition->call(SC_NAME("rest_signals"), machine, index);
		// Without a signal nothing could wake the check again, so it keeps asking instead.
		if (!wakers.is_empty()) {
			machine->rest_until(index, wakers);
		}
	}

	/// A plain question about a distance is asked by the fast lane, for all machines together.
	static void try_fast_lane(SCMachineBase *machine, Object *action, Object *condition, int index) {
		if (!is_plain_distance_question(action, condition) || !machine->still_here()) {
			return;
		}
		Node *body = machine_target(machine);
		const bool is_2d = Object::cast_to<Node2D>(body) != nullptr;
		if (!is_2d && !Object::cast_to<Node3D>(body)) {
			return;
		}
		const NodePath to_path = SC_SETTING(condition, to_node_path);
		Node *to_node = to_path.is_empty() ? nullptr : node_for_path(machine, to_path);
		// A target that is missing, or a mix of 2D and 3D, stays with the ordinary check.
		if (!to_path.is_empty() && (!to_node || is_2d != (Object::cast_to<Node2D>(to_node) != nullptr))) {
			return;
		}
		Object *lane = fast_lane_for(machine);
		if (!lane) {
			return;
		}
		const bool physics = (bool)action->call(SC_NAME("wants_physics")) || machine->get_physics_tick();
		const Variant last = machine->slot(index).get(SC_NAME("check_last"), Variant());
		// The lane gets the last answer as 1, 0 or -1 for none, so that it can tell a change from
		// an answer that was already sent.
		const int64_t job = lane->call(SC_NAME("add_distance_check"), physics, machine, body,
				SC_SETTING(condition, group), to_node, SC_SETTING(condition, distance),
				SC_SETTING(condition, ignore_height), SC_SETTING(action, true_event), SC_SETTING(action, false_event),
				last.get_type() == Variant::BOOL ? (int)(bool)last : -1);
		machine->rest_in_lane(index, lane, job);
	}

	static bool is_plain_distance_question(Object *action, Object *condition) {
		// The exact class and the absence of a script are required because a script could answer
		// differently. The lane is handed fixed values and two events, so whatever needs a stored
		// result, an interval, a variable or waiting is ruled out.
		return condition->get_class() == "SCDistanceCondition" && !live_object(condition->get_script()) &&
				(bool)SC_SETTING(action, only_when_it_changes) && is_empty(action, SC_NAME("store_in")) &&
				(double)SC_SETTING(action, update_interval) <= 0 && !reads_variables(action) &&
				is_empty(condition, SC_NAME("store_in")) && !(bool)SC_SETTING(condition, wait_for_actions) &&
				!reads_variables(condition);
	}

	static bool is_empty(Object *object, const StringName &name_setting) {
		return StringName(read_setting_cached(object, name_setting)).is_empty();
	}
};

SC_NATIVES(flow) {
	register_native_action<Wait>("wait");
	register_native_action<SendEvent>("send_event");
	register_native_action<SetVariable>("set_variable");
	register_native_action<Check>("check");
}
