// From the name of an input to its answer; see the header.
#include "world/input.h"

#include "common/addon_script.h"
#include "common/names.h"
#include "common/unloading.h"
#include "common/values.h"
#include "sc_machine_base.h"
#include "world/frames_since.h"

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/input_map.hpp>
#include <godot_cpp/classes/touch_screen_button.hpp>
#include <godot_cpp/core/class_db.hpp>

#include <algorithm>
#include <memory>

// ---- The input script and its tables ----

/// The script's own tables, shared with it, so that they always hold what the script knows.
struct InputTables {
	/// The frame in which an action was made while its input was held already.
	Dictionary held_since_made;
	/// The frame in which a thumb that steers came down or lifted, for the actions that the engine presses for it.
	Dictionary steered_in;
	/// The actions that a stick drives.
	Dictionary on_a_stick;
	/// The action made for each input name.
	Dictionary control_of;
};

static SCAddonScript script("tallowmere_input.gd");
static std::unique_ptr<InputTables> tables;
static bool swallowed = false;

Script *input_script() {
	Script *found = script.get();
	if (found && !tables) {
		// Asking for nothing makes the script set itself up.
		found->call(SC_NAME("action_for"), StringName());
		tables = std::make_unique<InputTables>();
		tables->held_since_made = as_new(found->get(SC_NAME("_held_since_made")));
		tables->steered_in = as_new(found->get(SC_NAME("_steered_in")));
		tables->on_a_stick = as_new(found->get(SC_NAME("_on_a_stick")));
		tables->control_of = as_new(found->get(SC_NAME("_control_of")));
	}
	return found;
}

SC_AT_UNLOADING(input_script) {
	tables.reset();
	swallowed = false;
}

template <typename... Args>
static Variant ask_script(const StringName &p_method, const Args &...p_args) {
	Script *found = input_script();
	return found ? found->call(p_method, p_args...) : Variant();
}

// ---- From names to actions ----

/// The action that has this name or was made for it, or nothing.
static StringName known_action(const StringName &p_name) {
	InputMap *map = InputMap::get_singleton();
	if (p_name.is_empty() || map->has_action(p_name)) {
		return p_name;
	}
	if (tables) {
		const StringName made = tables->control_of.get(p_name, StringName());
		if (!made.is_empty() && map->has_action(made)) {
			return made;
		}
	}
	return StringName();
}

/// Whether there is any input that the game must not hear, so that the script must answer for every name.
static bool is_any_swallowed() {
	if (swallowed) {
		Script *found = input_script();
		swallowed = found && found->get(SC_NAME("_swallowed")).get_type() != Variant::NIL;
	}
	return swallowed;
}

/// Whether the game hears of an action. An empty one asks whether it hears anything.
static bool is_heard(const StringName &p_action) {
	return !is_any_swallowed() || (bool)ask_script(SC_NAME("hears"), p_action);
}

bool input_is_swallowed() { return !is_heard(StringName()); }

/// The action that answers for the name now; empty when the script must answer.
static StringName answering_action(const StringName &p_name) {
	input_script();
	return p_name == SC_NAME("Any Key or Button") || is_any_swallowed() ? StringName() : known_action(p_name);
}

StringName input_action_for(const StringName &p_name) {
	input_script();
	const StringName action = known_action(p_name);
	return action.is_empty() && !p_name.is_empty() ? StringName(ask_script(SC_NAME("action_for"), p_name)) : action;
}

void mark_input_swallowed() { swallowed = true; }

void let_pads_accept() { ask_script(SC_NAME("let_pads_accept")); }

// ---- Questions ----

/// The part of a stick's way in which it rests.
static constexpr double REST = 0.2;

bool input_is_held(const StringName &p_name) {
	const StringName action = answering_action(p_name);
	return action.is_empty() ? (bool)ask_script(SC_NAME("is_held"), p_name)
							 : Input::get_singleton()->is_action_pressed(action);
}

double input_strength(const StringName &p_name) {
	const StringName action = answering_action(p_name);
	if (action.is_empty()) {
		return ask_script(SC_NAME("strength"), p_name);
	}
	const double strength = Input::get_singleton()->get_action_strength(action);
	if (!tables || !tables->on_a_stick.has(action)) {
		return strength;
	}
	// A stick is full at full tilt, whatever dead zone the action has.
	const double raw = Input::get_singleton()->get_action_raw_strength(action);
	return std::max(strength, std::clamp((raw - REST) / (1 - REST), 0.0, 1.0));
}

/// Whether what the engine tells of the action in this frame was only a thumb on the stick of the screen.
static bool is_by_thumb(const StringName &p_action) {
	return tables && tables->steered_in.has(p_action) && !Input::get_singleton()->is_action_pressed(p_action) &&
			(int64_t)Engine::get_singleton()->get_process_frames() <= (int64_t)tables->steered_in[p_action] + 1;
}

bool input_just_pressed(SceneTree *p_tree, const StringName &p_name) {
	const StringName action = answering_action(p_name);
	if (action.is_empty()) {
		return ask_script(SC_NAME("just_pressed"), p_tree, p_name);
	}
	if (!Input::get_singleton()->is_action_just_pressed(action) || is_by_thumb(action)) {
		return false;
	}
	if (!tables || !tables->held_since_made.has(action)) {
		return true;
	}
	// An action made while its input was down looks pressed at first. That was no press.
	const int64_t made_in = tables->held_since_made[action];
	if ((int64_t)Engine::get_singleton()->get_process_frames() <= made_in + 1) {
		return false;
	}
	tables->held_since_made.erase(action);
	return true;
}

bool input_just_released(SceneTree *p_tree, const StringName &p_name) {
	const StringName action = answering_action(p_name);
	return action.is_empty() ? (bool)ask_script(SC_NAME("just_released"), p_tree, p_name)
							 : Input::get_singleton()->is_action_just_released(action) && !is_by_thumb(action);
}

bool input_just_pressed(const SCMachineBase *p_machine, const StringName &p_name) {
	return input_just_pressed(p_machine->get_tree(), p_name) && p_machine->was_awake();
}

bool input_just_released(const SCMachineBase *p_machine, const StringName &p_name) {
	return input_just_released(p_machine->get_tree(), p_name) && p_machine->was_awake();
}

static std::optional<real_t> push_along(const StringName &p_less, const StringName &p_more) {
	const auto push = [](const StringName &action) {
		return is_heard(action) ? Input::get_singleton()->get_action_raw_strength(action) : 0;
	};
	const StringName less = input_action_for(p_less), more = input_action_for(p_more);
	for (const auto &[name, action] : {std::pair(p_less, less), std::pair(p_more, more)}) {
		if (action.is_empty() && !name.is_empty()) {
			ask_script(SC_NAME("tell_of_unknown"), name);
		}
	}
	return less.is_empty() || more.is_empty() ? std::nullopt : std::optional<real_t>(push(more) - push(less));
}

std::optional<Vector2> input_direction(
		const StringName &p_left, const StringName &p_right, const StringName &p_up, const StringName &p_down) {
	const std::optional<real_t> sideways = push_along(p_left, p_right), lengthways = push_along(p_up, p_down);
	if (!sideways && !lengthways) {
		return std::nullopt;
	}
	const Vector2 held(sideways.value_or(0), lengthways.value_or(0));
	const real_t length = held.length();
	const real_t strength = std::clamp<real_t>((length - (real_t)REST) / (real_t)(1 - REST), 0, 1);
	return strength > 0 ? held / length * strength : Vector2();
}

bool input_is_stick_push(const StringName &p_name) { return ask_script(SC_NAME("has_stick_push"), p_name); }

// ---- Presses are taken once ----

/// Under which the release of an input is taken.
static constexpr const char *RELEASED = "released ";

bool take_press(SCMachineBase *p_machine, const StringName &p_name) {
	return take_press(p_machine, p_name, input_just_pressed(p_machine, p_name));
}

bool take_press(SCMachineBase *p_machine, const StringName &p_name, bool p_just_pressed) {
	if ((!p_just_pressed && !p_machine->has_press_waiting(p_name)) || p_machine->press_already_used(p_name) ||
			p_machine->must_press_wait(p_name)) {
		return false;
	}
	p_machine->use_press(p_name);
	return true;
}

bool take_release(SCMachineBase *p_machine, const StringName &p_name) {
	const StringName key = RELEASED + String(p_name);
	if (p_machine->press_already_used(key)) {
		return false;
	}
	p_machine->use_press(key);
	return true;
}

/// Whether it was just pressed by the mouse button that the engine presses for a finger.
static bool is_by_finger(const StringName &p_action) {
	return !p_action.is_empty() && (bool)ask_script(SC_NAME("is_by_finger"), p_action);
}

std::vector<StringName> actions_pressed_beside(const StringName &p_key) {
	std::vector<StringName> pressed;
	// A finger on a touch button is one press, though it presses the mouse as well.
	if (!is_release(p_key) && is_by_finger(input_action_for(p_key))) {
		return pressed;
	}
	const TypedArray<StringName> actions = InputMap::get_singleton()->get_actions();
	for (int64_t i = 0; i < actions.size(); i++) {
		const StringName action = actions[i];
		if (Input::get_singleton()->is_action_just_pressed(action) &&
				input_just_pressed((SceneTree *)nullptr, action) && !is_by_finger(action)) {
			pressed.push_back(action);
		}
	}
	return pressed;
}

bool was_pressed_before(const StringName &p_action, const StringName &p_key) {
	return !is_release(p_key) && (bool)ask_script(SC_NAME("came_before"), p_action, p_key);
}

/// Such as "focus_entered" or "text_changed", and no answer to a press. The key that goes on to the next button may click.
static bool only_tells_how_it_is(const StringName &p_signal) {
	return ClassDB::class_has_signal("Control", p_signal) || p_signal.ends_with("_changed");
}

void use_press_of_control(SCMachineBase *p_machine, const Object *p_sender, const StringName &p_signal) {
	const bool is_control = Object::cast_to<Control>(p_sender) || Object::cast_to<TouchScreenButton>(p_sender);
	if (!is_control || !is_between_frames() || only_tells_how_it_is(p_signal)) {
		return;
	}
	if (const StringName press = ask_script(SC_NAME("name_of_new_press")); !press.is_empty()) {
		p_machine->use_press(press);
	}
}

bool is_release(const StringName &p_key) { return p_key.begins_with(RELEASED); }

bool is_same_press(const StringName &p_key, const StringName &p_other) {
	if (p_key == p_other) {
		return true;
	}
	const String one = p_key, other = p_other;
	return one.begins_with(RELEASED) == other.begins_with(RELEASED) &&
			(bool)ask_script(SC_NAME("share_an_input"), StringName(one.trim_prefix(RELEASED)),
					StringName(other.trim_prefix(RELEASED)));
}
