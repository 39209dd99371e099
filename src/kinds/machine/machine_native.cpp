// What the machine actions do while a machine runs: call events off and hand them on, look back and go back, and reach
// another machine.
//
// The other machine may send, switch, stop or free whatever it likes in answer, this machine included, and it may be
// this machine itself. So each action first reads what it needs, and reaches the other machine last.
#include "common/callable.h"
#include "common/ids.h"
#include "kinds/action_shapes.h"
#include "kinds/boosts.h"
#include "kinds/flow/flow.h"
#include "kinds/machine/machine.h"
#include "sc_machine.h"

#include <godot_cpp/core/object.hpp>

#include <vector>

namespace {

/// The machine of the node that the action's Machine points at, or of what that node sits in.
SCMachine *other_machine(SCMachineBase *machine, Object *action) {
	return SCMachine::machine_of_or_above(machine_node_at(machine, SC_SETTING(action, machine_path)));
}

String name_of_state(const Ref<SCMachineState> &state) {
	return state.is_valid() ? String(state->state_name) : String();
}

// ---- Cancel Delayed Events ----

/// Picks the Send Events that send one event, or with no name all of them.
class SendEventPicker final : public SCCallable {
	const StringName event;

	Variant answer(Object *owner, const Variant **arguments, int argument_count) const override {
		Object *action = argument_count > 0 ? live_object(*arguments[0]) : nullptr;
		return Object::cast_to<SCSendEventAction>(action) &&
				(event.is_empty() || StringName(SC_SETTING(action, event_name)) == event);
	}

public:
	SendEventPicker(const SCMachineBase *p_machine, const StringName &p_event) :
			SCCallable(p_machine, "Cancel Delayed Events: which"), event(p_event) {}
};

struct CancelDelayedEvents final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		machine->finish(index);
		StringName event;
		if ((int64_t)SC_SETTING(action, which) == SCCancelDelayedEventsAction::ONE_EVENT) {
			event = SC_SETTING(action, event_name);
			if (event.is_empty()) {
				action->call(SC_NAME("_warn_cancel"), machine, index);
				return;
			}
		}
		machine->cancel_timeouts(Callable(memnew(SendEventPicker(machine, event))));
	}
};

// ---- Forward Events ----

/// Asked by the machine about every event that it gets; says whether the event is dealt with.
class Forwarder final : public SCCallable {
	using enum SCForwardEventsAction::Which;
	using enum SCForwardEventsAction::Problem;

	const ObjectID machine_id;
	/// Two machines may forward to each other. What comes back meanwhile isn't passed on again.
	mutable bool passing_on = false;

	Variant answer(Object *owner, const Variant **arguments, int argument_count) const override {
		SCMachineBase *machine = node_of<SCMachineBase>(machine_id);
		if (!machine || argument_count < 2 || passing_on) {
			return false;
		}
		refresh_settings(machine, owner);
		const StringName event = *arguments[0];
		if (!wants(owner, event)) {
			return false;
		}
		std::vector<uint64_t> others =
				SCMachine::machines_of_character(machine_node_at(machine, SC_SETTING(owner, machine_path)));
		const bool any = !others.empty();
		std::erase(others, machine->get_instance_id());
		if (others.empty()) {
			owner->call(SC_NAME("_warn_forward"), machine, -1, (int)(any ? ITSELF : NO_MACHINE), event);
			return false;
		}
		// Asked now, since the action may be gone afterwards, or hold the settings of another machine.
		const bool handled = SC_SETTING(owner, set_as_handled);
		// A global event reaches every machine that waits for it without help.
		if (!SCMachineBase::core_is_global_event(event)) {
			passing_on = true;
			const Variant data = *arguments[1];
			for (const uint64_t id : others) {
				if (SCMachine *other = node_of<SCMachine>(id)) {
					SCTelling::hand_on(other, event, data);
				}
			}
			passing_on = false;
		}
		return handled;
	}

	static bool wants(Object *action, const StringName &event) {
		const int64_t which = SC_SETTING(action, which);
		if (which != ONLY_THESE && which != ALL_BUT_THESE) {
			return true;
		}
		return Array(SC_SETTING(action, events)).has(event) == (which == ONLY_THESE);
	}

public:
	Forwarder(const SCMachineBase *p_machine, const Object *p_action) :
			SCCallable(p_action, "Forward Events: pass on"), machine_id(p_machine->get_instance_id()) {}
};

struct ForwardEvents final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		if (NodePath(SC_SETTING(action, machine_path)).is_empty()) {
			action->call(
					SC_NAME("_warn_forward"), machine, index, (int)SCForwardEventsAction::NOTHING_PICKED, StringName());
		} else {
			const Callable forwarder(memnew(Forwarder(machine, action)));
			machine->slot(index)[SC_NAME("forwarder")] = forwarder;
			machine->add_forwarder(forwarder);
			machine->goes_on_with_state(index);
		}
		machine->finish(index);
	}

	void exit(SCMachineBase *machine, Object *action, int index) override {
		machine->remove_forwarder(machine->slot(index).get(SC_NAME("forwarder"), Callable()));
	}
};

// ---- Names of states and events ----

using enum SCNameProblem;

void warn_about_name(
		SCMachineBase *machine, Object *action, int index, SCNameProblem which, const Variant &now = Variant()) {
	action->call(SC_NAME("_warn_get"), machine, index, (int)which, now);
}

/// Puts the name into the action's variable, as the kind of text that the variable holds.
void store_name(SCMachineBase *machine, Object *action, int index, const String &name) {
	const StringName store_in = SC_SETTING(action, store_in);
	if (store_in.is_empty()) {
		warn_about_name(machine, action, index, NOWHERE_TO_STORE);
		return;
	}
	const Variant now = machine->get_value(store_in);
	if (!is_null_or_freed(now) && !is_text(now)) {
		warn_about_name(machine, action, index, NOT_A_TEXT, now);
		return;
	}
	machine->set_value(store_in, now.get_type() == Variant::STRING_NAME ? Variant(StringName(name)) : Variant(name));
}

struct GetLastEvent final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		store_name(machine, action, index, machine->last_event());
		machine->finish(index);
	}
};

struct GetPreviousState final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		store_name(machine, action, index, name_of_state(machine->previous_state()));
		machine->finish(index);
	}
};

struct GetState final : SCReadingAction {
	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const bool own = NodePath(SC_SETTING(action, machine_path)).is_empty();
		SCMachineBase *asked = own ? machine : other_machine(machine, action);
		if (!asked) {
			const bool stores = !StringName(SC_SETTING(action, store_in)).is_empty();
			warn_about_name(machine, action, index, stores ? NO_MACHINE_TO_ASK : NOWHERE_TO_STORE);
			return;
		}
		store_name(machine, action, index, asked->is_running() ? name_of_state(asked->get_current_state()) : String());
	}
};

// ---- Go To Previous State ----

struct GoToPreviousState final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		const Ref<Resource> previous = machine->last_other_state();
		const Ref<Resource> own = machine->running_state();
		machine->finish(index);
		if (previous.is_null() || previous == own) {
			action->call(SC_NAME("_warn_go_back"), machine, index,
					(int)(previous.is_null() ? SCGoToPreviousStateAction::CAME_FROM_NOWHERE
											 : SCGoToPreviousStateAction::CAME_FROM_ITSELF),
					own);
		} else {
			machine->go_back_to(previous);
		}
	}
};

// ---- Enable Machine ----

struct EnableMachine final : SCNativeAction {
	using enum SCEnableMachineAction::What;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *node = machine_node_at(machine, SC_SETTING(action, machine_path));
		const int64_t what = SC_SETTING(action, what);
		machine->finish(index);
		if (!SCMachine::machine_of(node)) {
			action->call(SC_NAME("_warn_no_machine"), machine, index);
			return;
		}
		std::vector<uint64_t> picked = SCMachine::machines_of_character(node);
		if (picked.size() > 1) {
			// What one of them runs inside a state goes along with it.
			std::erase_if(picked, [](uint64_t id) { return node_of<SCMachine>(id)->is_taken_along(); });
		}
		// Who holds its own character still has to go on, to let it go again. Who picks itself alone means itself.
		if (picked.size() > 1) {
			std::erase(picked, machine->get_instance_id());
		}
		for (const uint64_t id : picked) {
			if (SCMachine *other = node_of<SCMachine>(id)) {
				set(other, what);
			}
		}
	}

private:
	static void set(SCMachine *other, int64_t what) {
		switch (what) {
			case START:
				if (!other->is_running()) {
					other->start();
				}
				break;
			case STOP: other->stop(); break;
			case RESTART:
				other->stop();
				other->start();
				break;
			case PAUSE: other->set_paused(true); break;
			case RESUME: other->set_paused(false); break;
		}
	}
};

// ---- Machine Variable ----

struct MachineVariable final : SCRepeatingAction {
	using enum SCMachineVariableAction::Direction;
	using enum SCMachineVariableAction::Problem;
	using Problem = SCMachineVariableAction::Problem;

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		SCMachine *other = SCMachine::machine_with(
				machine_node_at(machine, SC_SETTING(action, machine_path)), SC_SETTING(action, their_variable));
		Variant theirs;
		const Problem problem = reach(machine, action, other, theirs);
		if (problem != NONE) {
			action->call(SC_NAME("_warn_machine_variable"), machine, index, (int)problem, other, theirs);
		}
	}

private:
	static Problem reach(SCMachineBase *machine, Object *action, SCMachine *other, Variant &r_theirs) {
		if (!other) {
			return NO_MACHINE;
		}
		const StringName their_variable = SC_SETTING(action, their_variable);
		if (their_variable.is_empty()) {
			return NOTHING_PICKED;
		}
		const int64_t direction = SC_SETTING(action, direction);
		if (direction == ADD) {
			r_theirs = other->get_value(their_variable);
			return add(other, their_variable, r_theirs, SC_SETTING(action, amount));
		}
		const StringName my_variable = SC_SETTING(action, my_variable);
		if (my_variable.is_empty()) {
			return NOTHING_PICKED_HERE;
		}
		if (!other->has_value(their_variable)) {
			return NO_SUCH_VARIABLE;
		}
		if (direction == GET) {
			set_beneath_changes(
					machine, my_variable, as_kept_in(machine, my_variable, other->get_value(their_variable)));
		} else {
			set_beneath_changes(
					other, their_variable, as_kept_in(other, their_variable, machine->get_value(my_variable)));
		}
		return NONE;
	}

	/// A variable for fractions stays one when it gets a whole number.
	static Variant as_kept_in(SCMachineBase *machine, const StringName &variable, const Variant &value) {
		const bool is_for_fractions =
				value.get_type() == Variant::INT && machine->get_value(variable).get_type() == Variant::FLOAT;
		return is_for_fractions ? Variant((double)value) : own_copy(value);
	}

	/// A variable that holds nothing counts as 0.
	static Problem add(SCMachine *other, const StringName &variable, const Variant &held, double amount) {
		const bool is_empty = is_null_or_freed(held);
		if (is_empty && !other->has_value(variable)) {
			return NOTHING_TO_ADD_TO;
		}
		if (!is_empty && !is_number(held)) {
			return NOT_A_NUMBER;
		}
		const double sum = (is_empty ? 0.0 : (double)held) + amount;
		other->set_value(variable, number_for_variable(other, variable, sum));
		return NONE;
	}
};

} // namespace

SC_NATIVES(machines) {
	register_native_action<CancelDelayedEvents>("cancel_delayed_events");
	register_native_action<EnableMachine>("enable_machine");
	register_native_action<ForwardEvents>("forward_events");
	register_native_action<GetLastEvent>("get_last_event");
	register_native_action<GetPreviousState>("get_previous_state");
	register_native_action<GetState>("get_state");
	register_native_action<GoToPreviousState>("go_to_previous_state");
	register_native_action<MachineVariable>("machine_variable");
}
