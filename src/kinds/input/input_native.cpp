// What the input actions do while a machine runs: events on inputs and on combos, how far an input is pressed, and the
// direction that the player holds.
#include "common/elapsed.h"
#include "common/loops.h"
#include "common/own_memory.h"
#include "kinds/input/devices_script.h"
#include "kinds/input/input.h"
#include "kinds/input/players_event.h"
#include "world/frames_since.h"
#include "world/input.h"

#include <algorithm>
#include <utility>

namespace {

// ---- Event On Input ----

struct Listening {
	/// For how many seconds the input has been held.
	double held = 0;
	/// It has told of this hold.
	bool sent_hold = false;
	/// A stick has been at rest since its last tap.
	bool let_go = true;
	/// The frames that can see the release which led to this state.
	Vector2i began_in = Vector2i(-1, -1);
	/// Whether the input was held as it was last looked at, and the idle frame of that.
	bool was_held = false;
	int64_t looked_in = 0;

	static constexpr bool OUTLASTS_SCENE = true;
	static void each(auto &&field) {
		field(SC_NAME("held"), &Listening::held);
		field(SC_NAME("sent_hold"), &Listening::sent_hold);
		field(SC_NAME("let_go"), &Listening::let_go);
		field(SC_NAME("began_in"), &Listening::began_in);
		field(SC_NAME("was_held"), &Listening::was_held);
		field(SC_NAME("looked_in"), &Listening::looked_in);
	}
};

struct EventOnInput final : SCNativeAction {
	using enum SCEventOnInputAction::When;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		Listening &memory = machine->memory<Listening>(index);
		// What was held as the scene was saved or left may be let go since.
		const bool was_held = machine->begins_again(index) && memory.was_held;
		memory = Listening();
		memory.was_held = was_held;
		memory.let_go = input_strength(SC_SETTING(action, input_action)) <= 0;
		if (!NodePath(SC_SETTING(action, only_while_inside)).is_empty()) {
			action->call(SC_NAME("_notice_area"), machine);
		}
		if ((int64_t)SC_SETTING(action, when) == JUST_RELEASED && machine->is_inside_tree()) {
			const StringName name = SC_SETTING(action, input_action);
			// What the player let go can have led here, such as the mouse button on a button of a menu.
			if (is_between_frames() && input_just_released(machine, name) && !input_just_pressed(machine, name)) {
				memory.began_in = frames_to_see();
			}
			// A tap can be shorter than a frame: what began this state was the press, and this is its only release.
			if (!was_held) {
				listen_for_release(machine, action, index, memory);
			}
		}
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		// Run once, it lets its state finish and goes on listening.
		if (!runs_every_frame(action)) {
			machine->finish(index);
		}
		const StringName name = SC_SETTING(action, input_action);
		Listening &memory = machine->memory<Listening>(index);

		const bool is_held = input_is_held(name);
		const bool just_pressed = input_just_pressed(machine, name);
		if (just_pressed) {
			memory.held = 0;
			memory.sent_hold = false;
		} else if (is_held) {
			memory.held += delta;
		}
		if (const StringName store_in = SC_SETTING(action, store_held_seconds_in);
				!store_in.is_empty() && (is_held || just_pressed)) {
			machine->set_value(store_in, memory.held);
			if (!machine->still_here()) {
				return;
			}
		}

		switch ((int64_t)SC_SETTING(action, when)) {
			case JUST_PRESSED:
				if (take_press(machine, name, just_pressed)) {
					send(machine, action, index);
				}
				break;
			case JUST_RELEASED: listen_for_release(machine, action, index, memory); break;
			case PRESSED:
				if (is_held) {
					machine->let_unheard_presses_wait(SC_SETTING(action, event_name), name);
					send(machine, action, index);
				}
				break;
			case DOUBLE_TAPPED:
				if (is_second_tap(machine, action, memory, just_pressed)) {
					machine->use_press(name);
					send(machine, action, index);
				}
				break;
			case HELD_FOR:
				if (!just_pressed && is_held && have_gone_by(memory.held, SC_SETTING(action, seconds)) &&
						!std::exchange(memory.sent_hold, true)) {
					machine->let_unheard_presses_wait(SC_SETTING(action, event_name), name);
					send(machine, action, index);
				}
				break;
		}
	}

private:
	static void listen_for_release(SCMachineBase *machine, Object *action, int index, Listening &memory) {
		const StringName name = SC_SETTING(action, input_action);
		const bool was_held = std::exchange(memory.was_held, input_is_held(name));
		const int64_t looked_in = std::exchange(memory.looked_in, frames_now().x);
		// In a pause it is let go unseen.
		const bool let_go_asleep = was_held && !memory.was_held && machine->has_slept_since((uint64_t)looked_in);
		if ((let_go_asleep || (input_just_released(machine, name) && !is_one_of_them(memory.began_in))) &&
				take_release(machine, name)) {
			send(machine, action, index);
		}
	}

	static void send(SCMachineBase *machine, Object *action, int index) {
		if (!NodePath(SC_SETTING(action, only_while_inside)).is_empty() &&
				!(bool)action->call(SC_NAME("_inside_check"), machine, index)) {
			return;
		}
		send_for_player(machine, SC_SETTING(action, event_name),
				value_or_variable(machine, SC_SETTING(action, data), SC_SETTING(action, data_variable)));
	}

	static bool is_second_tap(SCMachineBase *machine, Object *action, Listening &memory, bool just_pressed) {
		const StringName name = SC_SETTING(action, input_action);
		// A stick has to come back to rest between two taps; a button has done so by being pressed again.
		const bool let_go = !input_is_stick_push(name) || memory.let_go;
		const bool at_rest = input_strength(name) <= 0;
		if (!just_pressed || !let_go || machine->press_already_used(name)) {
			memory.let_go = let_go || at_rest;
			return false;
		}
		memory.let_go = at_rest;
		// The first tap may have led to a state of its own.
		const StringName event = SC_SETTING(action, event_name);
		const Variant tapped_at = machine->presses_so_far(event, name);
		const double now = machine->machine_time();
		const bool is_second =
				tapped_at.get_type() != Variant::NIL && now - (double)tapped_at <= (double)SC_SETTING(action, seconds);
		machine->keep_presses_so_far(event, name, is_second ? Variant() : Variant(now));
		return is_second;
	}
};

// ---- Input Axis ----

struct InputAxis final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		const StringName store_in = SC_SETTING(action, store_in);
		if ((bool)SC_SETTING(action, keep_last_direction) && !store_in.is_empty() &&
				machine->get_value(store_in, Variant()).get_type() == Variant::NIL) {
			machine->set_value(store_in, Vector2());
		}
		compute(machine, action, index);
		if (!runs_every_frame(action)) {
			machine->finish(index);
		}
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		if (runs_every_frame(action)) {
			compute(machine, action, index);
		} else {
			machine->finish(index);
		}
	}

private:
	static void compute(SCMachineBase *machine, Object *action, int index) {
		const std::optional<Vector2> held = input_direction(SC_SETTING(action, left_action),
				SC_SETTING(action, right_action), SC_SETTING(action, up_action), SC_SETTING(action, down_action));
		if (!held) {
			action->call(SC_NAME("_warn_no_directions"), machine, index);
		}
		const Vector2 direction = held.value_or(Vector2());
		const StringName store_in = SC_SETTING(action, store_in);
		if (!store_in.is_empty() && (!direction.is_zero_approx() || !(bool)SC_SETTING(action, keep_last_direction))) {
			machine->set_value(store_in, direction);
		}
		store(machine, SC_SETTING(action, store_strength_in), (double)direction.length());
	}
};

// ---- Input Strength ----

struct InputStrength final : SCReadingAction {
	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		store(machine, SC_SETTING(action, store_in), input_strength(SC_SETTING(action, input_action)));
	}
};

// ---- Input Combo ----

struct Progress {
	/// How many inputs of the combo have come, and the seconds since the last of them.
	int64_t step = 0;
	double since = 0;

	static void each(auto &&field) {
		field(SC_NAME("step"), &Progress::step);
		field(SC_NAME("since"), &Progress::since);
	}
};

struct InputCombo final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		// The presses up to now may have led here one by one.
		const Array so_far = machine->presses_so_far(SC_SETTING(action, event_name), SC_SETTING(action, inputs));
		machine->memory<Progress>(index) =
				so_far.is_empty() ? Progress() : Progress{so_far[0], machine->machine_time() - (double)so_far[1]};
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		// Run once, it lets its state finish and goes on listening.
		if (!runs_every_frame(action)) {
			machine->finish(index);
		}
		const Array inputs = SC_SETTING(action, inputs);
		if (inputs.is_empty()) {
			return;
		}
		auto &[step, since] = machine->memory<Progress>(index);
		since += delta;
		if (step >= inputs.size() || !machine->was_awake() ||
				(step > 0 && since > (double)SC_SETTING(action, within_seconds))) {
			step = 0;
		}
		const auto is_pressed = [&](int64_t which) {
			return input_just_pressed(machine, inputs[which]) && !machine->press_already_used(inputs[which]);
		};
		const int64_t before = step;
		// Quick players press two of them in one frame. One press is still only one of them.
		while (step < inputs.size() && is_pressed(step) &&
				(step == before || !is_same_press(inputs[step], inputs[step - 1]))) {
			step++;
		}
		if (step == before) {
			if (step == 0 || !is_broken(machine, inputs, inputs[step - 1])) {
				return;
			}
			// What breaks a combo may begin the next one.
			step = is_pressed(0) ? 1 : 0;
		}
		since = 0;
		const bool is_complete = step == inputs.size();
		step = is_complete ? 0 : step;
		const StringName event = SC_SETTING(action, event_name);
		machine->keep_presses_so_far(
				event, inputs, step == 0 ? Variant() : Variant(Array::make(step, machine->machine_time())));
		if (is_complete) {
			// The state which that leads to doesn't hear the last of them again.
			machine->use_press(inputs.back());
			send_for_player(machine, event);
		}
	}

private:
	/// Whether this player pressed anything, which is not what was waited for. What the game itself presses, such as a
	/// button on a touch screen, is no key, so the combo's own inputs are asked, too.
	static bool is_broken(const SCMachineBase *machine, const Array &inputs, const StringName &last) {
		return (bool)ask_devices(SC_NAME("is_combo_broken"), inputs, input_action_for(last)) ||
				std::any_of(begin(inputs), end(inputs),
						[&](const Variant &input) { return input_just_pressed(machine, input); });
	}
};

} // namespace

SC_NATIVES(input) {
	register_native_action<EventOnInput>("event_on_input");
	register_native_action<InputAxis>("input_axis");
	register_native_action<InputStrength>("input_strength");
	register_native_action<InputCombo>("input_combo");
}
