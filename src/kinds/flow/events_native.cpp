// What leads a running machine on, to a state or with an event, and what tells how it got here.
#include "design/state.h"
#include "kinds/action_shapes.h"
#include "kinds/flow/events.h"
#include "kinds/flow/flow.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

namespace {

// ---- Go To State ----

struct GoToState final : SCNativeAction {
	using enum SCGoToStateAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		machine->finish(index);
		// A state without a name is never meant, only not picked yet.
		const StringName name = SC_SETTING(action, state_name);
		const Ref<Resource> state = name.is_empty() ? Ref<Resource>() : machine->find_state(name);
		if (state.is_null()) {
			action->call(SC_NAME("_warn_go_to"), machine, (int)NO_SUCH_STATE);
		} else if (machine->is_in_state(state)) {
			action->call(SC_NAME("_warn_go_to"), machine, (int)ALREADY_THERE);
		} else {
			machine->go_to_state(state);
		}
	}
};

// ---- Next Frame Event ----

/// A frame counts as the next one when it is of the kind that updates the action.
struct NextFrame final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		Dictionary memory = machine->slot(index);
		memory[SC_NAME("frame")] = Engine::get_singleton()->get_process_frames();
		memory[SC_NAME("physics_frame")] = Engine::get_singleton()->get_physics_frames();
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		const Engine *engine = Engine::get_singleton();
		const bool physics = engine->is_in_physics_frame();
		const int64_t frame = physics ? engine->get_physics_frames() : engine->get_process_frames();
		const StringName &entered_in = physics ? SC_NAME("physics_frame") : SC_NAME("frame");
		if (frame <= (int64_t)machine->slot(index)[entered_in]) {
			return;
		}
		const StringName event = SC_SETTING(action, event_name);
		if (event.is_empty()) {
			action->call(SC_NAME("_warn_next_frame"), machine, index);
		}
		machine->send_event(event, Variant());
		machine->finish(index);
	}
};

// ---- Random Event ----

struct RandomEvent final : SCNativeAction {
	using enum SCRandomEventAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		machine->finish(index);
		const Array events = SC_SETTING(action, events);
		if (events.is_empty()) {
			action->call(SC_NAME("_warn_random"), machine, index, (int)NO_EVENTS);
			return;
		}
		const StringName event =
				events[pick(SCRandomEventAction::chances(events.size(), SC_SETTING(action, weights)), events.size())];
		if (event.is_empty()) {
			action->call(SC_NAME("_warn_random"), machine, index, (int)NO_NAME);
		} else {
			machine->send_event(event, Variant());
		}
	}

private:
	static int64_t pick(const std::vector<double> &chances, int64_t count) {
		if (chances.empty()) {
			return UtilityFunctions::randi() % count;
		}
		// Rounding may leave a little at the end, which goes to the last event that can come at all.
		double left = UtilityFunctions::randf();
		int64_t picked = 0;
		for (int64_t i = 0; i < count; i++) {
			if (chances[i] <= 0) {
				continue;
			}
			picked = i;
			left -= chances[i];
			if (left <= 0) {
				break;
			}
		}
		return picked;
	}
};

// ---- Get Event Data ----

struct GetEventData final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		// Everything is read first: what is written may lead the machine on, and then the last event is another one.
		const StringName event = SC_SETTING(action, event_name);
		const Variant data = event.is_empty() ? machine->last_event_data() : machine->event_data(event);
		const bool carried = !is_null_or_freed(data);
		const Variant value = carried ? data : own_copy(SC_SETTING(action, if_it_carried_nothing));
		const StringName store_in = SC_SETTING(action, store_in);
		const StringName nothing_event = SC_SETTING(action, nothing_event);

		store(machine, SC_SETTING(action, store_sender_in), sender_of(machine, event));
		store(machine, store_in, value);
		if (!carried) {
			machine->send_event(nothing_event, Variant());
		}
		machine->finish(index);
	}

private:
	static Node *sender_of(SCMachineBase *machine, const StringName &event) {
		return event.is_empty() || event == machine->_core_last_event_name() ? machine->last_event_sender()
																			 : SCSendEventAction::sender_of(event);
	}
};

} // namespace

SC_NATIVES(events) {
	register_native_action<GoToState>("go_to_state");
	register_native_action<NextFrame>("next_frame");
	register_native_action<RandomEvent>("random_event");
	register_native_action<GetEventData>("get_event_data");
}
