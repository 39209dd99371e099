// What Virtual Joystick does while a machine runs.
//
// A stick marks the finger that it takes, for as long as that is down: with its machine and the variable that it steers, so
// that a stick in the next state steers on and one for something else leaves it alone. When that machine has left the game, the
// finger is free for the next hero. Two regions can steer the same variable. So a finger by which somebody steers is marked as
// taken, too, until he leaves his state.
//
// Between two states the direction stays, as it does for keys, or the hero would stumble at each change. If no stick takes the
// finger on, the direction goes back to rest when it lifts.
//
// A record of a game, a scene or a traveller can hold a direction whose thumb has long lifted when it comes back. So a list
// beside the variables tells which of them a thumb pushes, and goes wherever they go.
#include "common/helper_of.h"
#include "common/loops.h"
#include "common/timed_work.h"
#include "kinds/action_shapes.h"
#include "kinds/input/fingers.h"
#include "kinds/input/touch_stick.h"
#include "sc_machine.h"

#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>

#include <algorithm>

namespace {

// In the record of a finger.
const StringName &claimed_by() { return SC_NAME("claimed_by"); }
/// Whose variable is to go back to rest when the finger lifts.
const StringName &left_pushed() { return SC_NAME("left_pushed"); }

bool is_global(const SCMachineBase *machine, const StringName &variable) {
	const SCMachine *node = Object::cast_to<SCMachine>(machine);
	return node && node->is_global_value(variable);
}

/// What both of them hold: a machine, its variable, and whether that is a global one, which outlasts the machine.
Array steered_by(const SCMachineBase *machine, const StringName &variable) {
	return Array::make(machine, variable, is_global(machine, variable));
}

const StringName &pushed_variables() { return SC_NAME("tallowmere_pushed_by_thumbs"); }

/// A global variable outlasts the machine, and so does what is told about it.
Variant value_of(SCMachineBase *machine, const StringName &name, bool is_global) {
	return is_global ? SCMachine::global_value(name) : machine ? machine->get_value(name) : Variant();
}
void set_value_of(SCMachineBase *machine, const StringName &name, const Variant &value, bool is_global) {
	if (is_global) {
		SCMachine::set_global_value(name, value);
	} else if (machine) {
		machine->set_value(name, value);
	}
}

bool is_pushed(SCMachineBase *machine, const StringName &variable, bool is_global) {
	const Variant pushed = value_of(machine, pushed_variables(), is_global);
	return pushed.get_type() == Variant::ARRAY && Array(pushed).has(variable);
}

void note_pushed(SCMachineBase *machine, const StringName &variable, bool is_global, bool on) {
	if (is_pushed(machine, variable, is_global) == on) {
		return;
	}
	Array pushed = Array(value_of(machine, pushed_variables(), is_global)).duplicate();
	if (on) {
		pushed.push_back(variable);
	} else {
		pushed.erase(variable);
	}
	set_value_of(machine, pushed_variables(), pushed.is_empty() ? Variant() : Variant(pushed), is_global);
}

void stick_at_rest(SCMachineBase *machine, const StringName &variable, bool is_global) {
	note_pushed(machine, variable, is_global, false);
	if (machine) {
		store(machine, variable, Vector2());
	} else {
		set_value_of(machine, variable, Vector2(), is_global);
	}
}

struct VirtualJoystick final : SCListeningAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		Dictionary memory = machine->slot(index);
		if (Object *fingers = listen_to_fingers(machine)) {
			// Before anybody takes the mouse button for a shot that the engine presses for the thumb.
			listen(machine, index, fingers, SC_NAME("came_down"),
					when_heard(machine, action, "Virtual Joystick: take a finger",
							[memory](SCMachineBase *steering, Object *heard) {
								if (steering->is_running() && time_goes_by_for(steering)) {
									held_finger(steering, heard, memory);
								}
							}));
		}
		memory.erase(press());
		if ((bool)SC_SETTING(action, show_the_stick) && machine->is_inside_tree()) {
			add_view(machine, memory);
		}
		machine->finish(index);
		update(machine, action, index, 0);
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		if (!machine->is_inside_tree()) {
			return;
		}
		Dictionary memory = machine->slot(index);
		Object *shown = live_object(memory.get(view(), Variant()));
		const StringName store_in = SC_SETTING(action, store_in);
		const Dictionary held = held_finger(machine, action, memory);
		if (held.is_empty()) {
			if (shown) {
				shown->call(SC_NAME("hide_stick"));
			}
			rest_unless_steered(machine, store_in);
			return;
		}
		const double reach = SC_SETTING(action, reach);
		const Vector2 start = held["start"];
		const Vector2 push = ((Vector2(held["where"]) - start) / (float)std::max(1.0, reach)).limit_length();
		if (shown) {
			shown->call(SC_NAME("show_at"), start, reach, push);
		}
		if (!store_in.is_empty()) {
			note_pushed(machine, store_in, is_global(machine, store_in), true);
			store(machine, store_in, push);
		}
	}

	void exit(SCMachineBase *machine, Object *action, int index) override {
		SCListeningAction::exit(machine, action, index);
		Dictionary memory = machine->slot(index);
		if (Node *shown = live_node(memory.get(layer(), Variant()))) {
			shown->queue_free();
		}
		memory.erase(layer());
		memory.erase(view());
		if (!memory.has(press())) {
			return;
		}
		Dictionary finger = memory[press()];
		finger.erase(steering());
		const StringName store_in = SC_SETTING(action, store_in);
		if (store_in.is_empty() || !machine->has_value(store_in)) {
			return;
		}
		if (machine->is_leaving_tree() || !is_down(machine, memory)) {
			stick_at_rest(machine, store_in, is_global(machine, store_in));
		} else {
			finger[left_pushed()] = steered_by(machine, store_in);
		}
	}

private:
	/// The finger that it holds, and the record of its press, shared with the touch script.
	static const StringName &thumb() { return SC_NAME("thumb"); }
	static const StringName &press() { return SC_NAME("press"); }
	static const StringName &layer() { return SC_NAME("layer"); }
	static const StringName &view() { return SC_NAME("view"); }

	/// Above everything else that a game draws.
	static void add_view(SCMachineBase *machine, Dictionary memory) {
		constexpr int ON_TOP = 100;
		CanvasLayer *on_top = memnew(CanvasLayer);
		on_top->set_layer(ON_TOP);
		// The fingers are told in its pixels, wherever the machine is.
		on_top->set_custom_viewport(machine->get_tree()->get_root());
		const Ref<Script> script = SCVirtualJoystickAction::stick_view();
		Node *shown = script.is_valid() ? live_node(script->call(SC_NAME("new"))) : nullptr;
		if (shown) {
			on_top->add_child(shown);
		}
		add_child_later(machine, on_top);
		memory[layer()] = on_top;
		memory[view()] = shown;
	}

	/// Whether the press that it steers by still lasts. The same finger may have come down anew.
	static bool is_down(const SCMachineBase *machine, const Dictionary &memory) {
		const Dictionary now = fingers_down(machine).get(memory[thumb()], Dictionary());
		return now.get("since", Variant()) == Dictionary(memory[press()])["since"];
	}

	/// What a thumb pushed goes back to rest, unless a stick elsewhere steers on by one.
	static void rest_unless_steered(SCMachineBase *machine, const StringName &store_in) {
		const bool for_all = is_global(machine, store_in);
		if (store_in.is_empty() || !is_pushed(machine, store_in, for_all)) {
			return;
		}
		const auto is_for_this = [&](const Variant &mark) {
			const Array steered = mark;
			return !steered.is_empty() && steered[1] == Variant(store_in) &&
					(for_all ? (bool)steered[2] : steered[0] == Variant(machine));
		};
		const Array fingers = fingers_down(machine).values();
		if (std::any_of(begin(fingers), end(fingers), [&](const Dictionary &finger) {
				return finger.has(steering()) && is_for_this(finger.get(claimed_by(), Array()));
			})) {
			return;
		}
		for (const Variant &each : fingers) {
			Dictionary finger = each;
			if (is_for_this(finger.get(left_pushed(), Array()))) {
				finger.erase(left_pushed());
			}
		}
		stick_at_rest(machine, store_in, for_all);
	}

	/// The press that it steers by: the one of the last tick while that lasts, else a free one in its part of the screen.
	static Dictionary held_finger(SCMachineBase *machine, Object *action, Dictionary memory) {
		if (memory.has(press())) {
			if (is_down(machine, memory)) {
				return memory[press()];
			}
			memory.erase(press());
		}
		const Dictionary fingers = fingers_down(machine);
		if (fingers.is_empty()) {
			return Dictionary();
		}
		const Array mark = steered_by(machine, SC_SETTING(action, store_in));
		const bool mouse_counts = SC_SETTING(action, mouse_counts);
		const int64_t area = SC_SETTING(action, area);
		const Array keys = fingers.keys();
		for (int64_t i = 0; i < keys.size(); i++) {
			Dictionary finger = fingers[keys[i]];
			const bool counts = mouse_counts || (int64_t)keys[i] != MOUSE_FINGER;
			const Array claim = finger.get(claimed_by(), mark);
			const bool is_free = !finger.has(steering()) && (claim == mark || !is_in_tree(claim[0]));
			if (counts && is_free && !button_taking(finger) && came_down_in(machine, area, finger["start"])) {
				finger[claimed_by()] = mark;
				finger[steering()] = true;
				finger.erase(left_pushed());
				if (area != SCVirtualJoystickAction::WHOLE_SCREEN) {
					finger[only_steers()] = true;
				}
				memory[thumb()] = keys[i];
				memory[press()] = finger;
				return finger;
			}
		}
		return Dictionary();
	}

	static bool is_in_tree(const Variant &machine) {
		const Node *node = live_node(machine);
		return node && node->is_inside_tree();
	}

	static bool came_down_in(const SCMachineBase *machine, int64_t area, const Vector2 &place) {
		const bool is_left = place.x < machine->get_tree()->get_root()->get_visible_rect().get_center().x;
		return area == SCVirtualJoystickAction::LEFT_HALF ? is_left
														  : area != SCVirtualJoystickAction::RIGHT_HALF || !is_left;
	}
};

} // namespace

SC_NATIVES(touch_stick) {
	register_native_action<VirtualJoystick>("touch_stick");
	register_native_helper("stick_at_rest", &helper_of<&stick_at_rest>);
}
