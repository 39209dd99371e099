// Input: what is held, and the way of events from the devices into the tree.
//
// An event first changes the state of the actions that it is bound to, then goes to the root window. A press counts as
// "just" pressed in the idle frame it came in and in the first physics frame after it.
#include <godot_cpp/classes/input.hpp>

#include "core/engine_class.hpp"
#include "core/engine_state.hpp"
#include "core/joypads.hpp"
#include "core/testing.hpp"
#include "core/tree_data.hpp"

#include <godot_cpp/classes/input_event_action.hpp>
#include <godot_cpp/classes/input_event_joypad_button.hpp>
#include <godot_cpp/classes/input_event_joypad_motion.hpp>
#include <godot_cpp/classes/input_event_key.hpp>
#include <godot_cpp/classes/input_event_mouse_button.hpp>
#include <godot_cpp/classes/input_event_mouse_motion.hpp>
#include <godot_cpp/classes/input_event_screen_drag.hpp>
#include <godot_cpp/classes/input_event_screen_touch.hpp>
#include <godot_cpp/classes/input_map.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>
#include <cmath>

// Keeps one InputState for the whole process and answers the questions of the Input singleton from
// it. parse_input_event handles an event at once or lets it wait for flush_buffered_events; both
// ways end in take_event. That one may first make a mouse event from a touch, then notes what the
// devices hold, updates the actions and passes the event to the root window. An ActionState keeps
// its sources apart and update() joins them, so whoever changes a source must call update()
// afterwards, or the queries give old answers.
ENGINE_SINGLETON(Input)

namespace engine {

namespace {

// Stamps start with a number no frame counter reaches, so an untouched action isn't "just pressed"
// in frame 0.
constexpr uint64_t NEVER = UINT64_MAX;

/// One binding of an action on one device.
struct BindingState {
	int device;
	// What find_binding returned for the event, or 0 for an event that gives the action by name.
	int binding;
	bool pressed;
	// The strength with the dead zone taken off; raw_strength is the one before that.
	double strength;
	double raw_strength;
};

// The sources are kept apart so that they can end one by one: with two keys bound to an action,
// letting go of one leaves it pressed while the other is held.
struct ActionState {
	std::vector<BindingState> bindings;
	// Set by action_press and kept until action_release; the release of a key or button doesn't
	// clear it.
	bool pressed_by_game = false;
	double strength_by_game = 0.0;
	// All of them together.
	bool pressed = false;
	double strength = 0.0;
	double raw_strength = 0.0;
	// The frame in which `pressed` last changed, counted apart for idle and physics frames, as the
	// two run at different rates.
	uint64_t pressed_in_idle = NEVER;
	uint64_t pressed_in_physics = NEVER;
	uint64_t released_in_idle = NEVER;
	uint64_t released_in_physics = NEVER;

	// Works out the joined state anew from all sources. The strongest one counts: a stick at 0.4
	// and a key at 1.0 give 1.0, not 1.4.
	void update() {
		const bool before = pressed;
		pressed = pressed_by_game;
		strength = raw_strength = strength_by_game;
		for (const BindingState &binding : bindings) {
			pressed |= binding.pressed;
			strength = std::max(strength, binding.strength);
			raw_strength = std::max(raw_strength, binding.raw_strength);
		}
		// Only a change of the joined state is stamped, so a second key on an action already held
		// is no new press. With process_frames at 50 and physics_frames at 10, a press is stamped
		// 50 and 11.
		if (pressed != before) {
			// A physics frame under way has begun without it; the next is the first that can see it.
			(pressed ? pressed_in_idle : released_in_idle) = state().process_frames;
			(pressed ? pressed_in_physics : released_in_physics) = state().physics_frames + 1;
		}
	}
};

// An entry in the map of joypads is what makes a pad known; taking it out also forgets its name,
// buttons and axes.
struct Joypad {
	String name;
	Vibration vibration;
	std::set<int64_t> buttons;
	std::map<int64_t, double> axes;
};

// The values given here are also what reset_input goes back to, since it puts a new InputState in
// place of the old one.
struct InputState {
	std::unordered_map<StringName, ActionState, NodeNameHash> actions;
	std::set<int64_t> keys;
	std::set<int64_t> physical_keys;
	// Button n has bit n - 1.
	int64_t mouse_buttons = 0;
	// The value of the last motion event; it stays until another motion comes or the input is
	// reset.
	Vector2 mouse_velocity;
	std::map<int, Joypad> joypads;
	std::vector<Vibration> handheld_vibrations;
	std::vector<Ref<InputEvent>> waiting;
	Vector3 gravity, accelerometer, magnetometer, gyroscope;
	Input::MouseMode mouse_mode = Input::MOUSE_MODE_VISIBLE;
	Input::CursorShape cursor = Input::CURSOR_ARROW;
	bool accumulates = true;
	bool fingers_are_mouse = true;
	/// The finger that is the mouse until it lifts.
	int finger_on_mouse = -1;
};

// Built at the first call, so it doesn't depend on the order in which static objects are set up.
InputState &input() {
	static InputState the_input;
	return the_input;
}

template <typename T>
void hold(std::set<int64_t> &r_held, T p_what, bool p_pressed) {
	// Repeated presses of a held key and releases of one that isn't held change nothing, as this
	// is a set.
	if (p_pressed) {
		r_held.insert((int64_t)p_what);
	} else {
		r_held.erase((int64_t)p_what);
	}
}

// Goes by is_pressed(), which is false for a canceled event, so a canceled press lets go like a
// release.
void note_devices(const InputEvent *p_event) {
	if (const InputEventKey *key = Object::cast_to<InputEventKey>(p_event)) {
		hold(input().keys, key->get_keycode(), key->is_pressed());
		hold(input().physical_keys, key->get_physical_keycode(), key->is_pressed());
	} else if (const InputEventMouseButton *button = Object::cast_to<InputEventMouseButton>(p_event)) {
		// std::max keeps the shift from being negative when the index is 0. Button 1 gives bit 1,
		// button 3 gives 1 << 2 = 4.
		const int64_t bit = int64_t(1) << (std::max<int64_t>(button->get_button_index(), 1) - 1);
		input().mouse_buttons = button->is_pressed() ? input().mouse_buttons | bit : input().mouse_buttons & ~bit;
	} else if (const InputEventMouseMotion *motion = Object::cast_to<InputEventMouseMotion>(p_event)) {
		input().mouse_velocity = motion->get_velocity();
	} else if (const InputEventJoypadButton *pad = Object::cast_to<InputEventJoypadButton>(p_event)) {
		// operator[] adds a pad not seen before, so from its first event on is_joy_known says yes
		// to it.
		hold(input().joypads[pad->get_device()].buttons, pad->get_button_index(), pad->is_pressed());
	} else if (const InputEventJoypadMotion *stick = Object::cast_to<InputEventJoypadMotion>(p_event)) {
		input().joypads[stick->get_device()].axes[stick->get_axis()] = stick->get_axis_value();
	}
}

} // namespace

void set_joypad_connected(int p_device, bool p_connected) {
	if (p_connected) {
		// The bare operator[] is there for its effect: it adds an empty pad, or leaves a known one
		// as it is.
		input().joypads[p_device];
	} else {
		input().joypads.erase(p_device);
	}
	// Comes after the change, so that a handler that asks for the connected joypads gets the new
	// list.
	Input::get_singleton()->emit_signal("joy_connection_changed", p_device, p_connected);
}

// Makes the pad known if it wasn't, without the signal that set_joypad_connected sends.
void name_joypad(int p_device, const String &p_name) { input().joypads[p_device].name = p_name; }

// Hands out the list itself and not a copy, so the caller can empty it too.
std::vector<Vibration> &handheld_vibrations() { return input().handheld_vibrations; }

// Forgets held keys, joypads, waiting events and the settings such as mouse mode, then reads the
// actions again from the project settings.
void reset_input() {
	input() = InputState();
	InputMap::get_singleton()->load_from_project_settings();
}

} // namespace engine

namespace godot {

using engine::ActionState;
using engine::input;
using engine::state;

/// The state of an action, or null with an error when the input map doesn't know it.
static const ActionState *action_state(const StringName &p_action) {
	// Stands in for an action that is known but had no event yet. Null is thus left to mean an
	// unknown action, and a mere question adds no entry to the map.
	static const ActionState untouched;
	ERR_FAIL_COND_V_MSG(!InputMap::get_singleton()->has_action(p_action), nullptr,
			vformat("The InputMap action \"%s\" doesn't exist.", p_action));
	const auto found = input().actions.find(p_action);
	return found == input().actions.end() ? &untouched : &found->second;
}

// Events.

void Input::parse_input_event(const Ref<InputEvent> &p_event) {
	ERR_FAIL_COND(p_event.is_null());
	if (!input().accumulates) {
		take_event(p_event);
		return;
	}
	// An event can only merge into the last one that waits. So motion, click, motion stays three
	// events, and the click keeps its place between the motions. A merge changes the waiting event
	// object itself.
	if (input().waiting.empty() || !input().waiting.back()->accumulate(p_event)) {
		input().waiting.push_back(p_event);
	}
}

void Input::flush_buffered_events() {
	// The queue is swapped out first because handlers may call parse_input_event, and a push into
	// the vector being walked could invalidate the loop. What they add waits for the next flush.
	std::vector<Ref<InputEvent>> events;
	events.swap(input().waiting);
	for (const Ref<InputEvent> &event : events) {
		take_event(event);
	}
}

/// The first finger on the screen is the mouse, and the others are none.
void Input::move_mouse_with(const InputEvent *p_touch) {
	// The first is a device number that marks the made-up mouse events; the second means that no
	// finger is the mouse. That both are -1 has no bearing.
	constexpr int EMULATED = -1, NOBODY = -1;
	int &finger = input().finger_on_mouse;
	Ref<InputEventMouse> mouse;
	bool held = true;
	if (const InputEventScreenTouch *touch = cast_to<InputEventScreenTouch>(p_touch)) {
		held = touch->is_pressed();
		// A press counts only while no finger is the mouse, a release only from the finger that
		// is. Finger 0 goes down and becomes the mouse, finger 1 is ignored; when 0 lifts, 1
		// doesn't take over, as it would need a new press.
		if (finger != (held ? NOBODY : touch->get_index())) {
			return;
		}
		finger = held ? touch->get_index() : NOBODY;
		Ref<InputEventMouseButton> button;
		button.instantiate();
		button->set_button_index(MOUSE_BUTTON_LEFT);
		button->set_pressed(held);
		button->set_double_click(touch->is_double_tap());
		mouse = button;
		mouse->set_position(touch->get_position());
	} else if (const InputEventScreenDrag *drag = cast_to<InputEventScreenDrag>(p_touch)) {
		// Drags of the other fingers don't move the mouse.
		if (finger != drag->get_index()) {
			return;
		}
		Ref<InputEventMouseMotion> motion;
		motion.instantiate();
		motion->set_relative(drag->get_relative());
		motion->set_velocity(drag->get_velocity());
		mouse = motion;
		mouse->set_position(drag->get_position());
	} else {
		// Mouse events end here too, so when take_event is called for the made-up event below, it
		// doesn't make another one.
		return;
	}
	mouse->set_device(EMULATED);
	mouse->set_global_position(mouse->get_position());
	// A drag leaves `held` true, so its motion says that the left button is down: 1 << 0 = 1.
	// Lifting the finger gives 0.
	mouse->set_button_mask(held ? 1 << (MOUSE_BUTTON_LEFT - 1) : 0);
	// Runs through the whole way before the touch itself does, since take_event calls this method
	// first.
	take_event(mouse);
}

void Input::take_event(const Ref<InputEvent> &p_event) {
	if (input().fingers_are_mouse) {
		move_mouse_with(p_event.ptr());
	}
	engine::note_devices(p_event.ptr());
	const InputEventAction *by_name = cast_to<InputEventAction>(p_event.ptr());
	const InputMap *map = InputMap::get_singleton();
	// The loop doesn't stop at a match: one key can be bound to several actions, and all of them
	// change.
	for (const InputMap::Action &action : map->actions) {
		engine::ActionAnswer answer;
		// An event that gives the action by name needs no pattern, so 0 stands for its binding; -1
		// means that the event has nothing to do with this action.
		const int binding = by_name ? (by_name->get_action() == action.name ? 0 : -1)
									: map->find_binding(p_event.ptr(), action, false, answer);
		if (binding < 0) {
			continue;
		}
		// find_binding fills the answer for the other events; here it must be done by hand. A
		// release has strength 0 whatever the event says.
		if (by_name) {
			answer.pressed = by_name->is_pressed();
			answer.strength = answer.raw_strength = answer.pressed ? by_name->get_strength() : 0.0;
		}
		ActionState &now = input().actions[action.name];
		const int device = p_event->get_device();
		// Device and binding together tell the sources apart, so the same button on two pads gives
		// two records, and one pad's release doesn't end the other's press.
		auto known = std::find_if(now.bindings.begin(), now.bindings.end(), [&](const engine::BindingState &p_state) {
			return p_state.device == device && p_state.binding == binding;
		});
		if (known == now.bindings.end()) {
			known = now.bindings.insert(known, {device, binding, false, 0.0, 0.0});
		}
		// The record takes the newest answer in place of its old one; update() then decides
		// whether the action as a whole has changed.
		known->pressed = answer.pressed;
		known->strength = answer.strength;
		known->raw_strength = answer.raw_strength;
		now.update();
	}

	SceneTree *tree = cast_to<SceneTree>(state().main_loop);
	Window *root = tree ? tree->get_root() : nullptr;
	// Without a scene tree or a root inside it the state above is still kept up to date; just
	// nobody is told.
	if (!root || !root->is_inside_tree()) {
		return;
	}
	// Handlers of the signal can free the window, so it is watched and asked for again before root
	// is used once more.
	const engine::Watched window(root);
	root->emit_signal("window_input", p_event);
	if (window.still_here()) {
		root->push_input(p_event);
	}
}

void Input::set_use_accumulated_input(bool p_enable) { input().accumulates = p_enable; }
bool Input::is_using_accumulated_input() { return input().accumulates; }
void Input::set_emulate_mouse_from_touch(bool p_enable) { input().fingers_are_mouse = p_enable; }
bool Input::is_emulating_mouse_from_touch() const { return input().fingers_are_mouse; }

// Actions.

void Input::action_press(const StringName &p_action, float p_strength) {
	// An unknown action ends here with an error, before operator[] could add an entry for it.
	if (!action_state(p_action)) {
		return;
	}
	ActionState &action = input().actions[p_action];
	// Independent of the strength: even a press with strength 0 makes the action pressed.
	action.pressed_by_game = true;
	action.strength_by_game = std::clamp(p_strength, 0.0f, 1.0f);
	action.update();
}
void Input::action_release(const StringName &p_action) {
	if (!action_state(p_action)) {
		return;
	}
	ActionState &action = input().actions[p_action];
	// Drops what the devices hold as well. A key that is still down no longer counts for the
	// action until its next event comes.
	action.bindings.clear();
	action.pressed_by_game = false;
	action.strength_by_game = 0.0;
	action.update();
}
bool Input::is_action_pressed(const StringName &p_action, bool p_exact_match) const {
	const ActionState *action = action_state(p_action);
	return action && action->pressed;
}
bool Input::is_action_just_pressed(const StringName &p_action, bool p_exact_match) const {
	const ActionState *action = action_state(p_action);
	if (!action) {
		return false;
	}
	// Only the stamp is compared and not whether the action is still held, so a tap that began and
	// ended within one frame isn't missed.
	return state().in_physics_frame ? action->pressed_in_physics == state().physics_frames
									: action->pressed_in_idle == state().process_frames;
}
bool Input::is_action_just_released(const StringName &p_action, bool p_exact_match) const {
	const ActionState *action = action_state(p_action);
	if (!action) {
		return false;
	}
	// After such a tap this and is_action_just_pressed are both true in the same frame.
	return state().in_physics_frame ? action->released_in_physics == state().physics_frames
									: action->released_in_idle == state().process_frames;
}
float Input::get_action_strength(const StringName &p_action, bool p_exact_match) const {
	// Unknown actions give 0 after the error, as action_state returns null for them.
	const ActionState *action = action_state(p_action);
	return action ? action->strength : 0.0;
}
float Input::get_action_raw_strength(const StringName &p_action, bool p_exact_match) const {
	const ActionState *action = action_state(p_action);
	return action ? action->raw_strength : 0.0;
}
// Opposite actions cancel out: 0.8 for the positive and 0.3 for the negative one give 0.5, both at
// full strength give 0.
float Input::get_axis(const StringName &p_negative_action, const StringName &p_positive_action) const {
	return get_action_strength(p_positive_action) - get_action_strength(p_negative_action);
}
/// The dead zone is a circle, and beyond it the length runs from 0 to 1.
Vector2 Input::get_vector(const StringName &p_negative_x, const StringName &p_positive_x,
		const StringName &p_negative_y, const StringName &p_positive_y, float p_deadzone) const {
	// Takes raw strengths, since the others have each action's own dead zone taken off already,
	// and here it is to be applied once, to the vector's length.
	const Vector2 raw(get_action_raw_strength(p_positive_x) - get_action_raw_strength(p_negative_x),
			get_action_raw_strength(p_positive_y) - get_action_raw_strength(p_negative_y));
	double dead_zone = p_deadzone;
	// A negative dead zone, which is the default for scripts, asks for the mean of the four
	// actions' own: four times 0.2 gives 0.2.
	if (dead_zone < 0.0) {
		InputMap *map = InputMap::get_singleton();
		dead_zone = 0.25 *
				(map->action_get_deadzone(p_positive_x) + map->action_get_deadzone(p_negative_x) +
						map->action_get_deadzone(p_positive_y) + map->action_get_deadzone(p_negative_y));
	}
	const double length = raw.length();
	// With "<=" a length of 0 is caught even when the dead zone is 0, so nothing below divides by
	// 0.
	if (length <= dead_zone) {
		return Vector2();
	}
	// With a dead zone of 0.2, (0.6, 0) becomes (0.5, 0), as 0.4 / 0.8 = 0.5. Two keys at (1, 1)
	// are cut to length 1, about (0.71, 0.71), so a diagonal is no faster. A dead zone of 1 never
	// reaches the division, since only lengths above 1 get past it.
	return length > 1.0 ? raw / length : raw * ((length - dead_zone) / (1.0 - dead_zone) / length);
}

// Devices.

bool Input::is_anything_pressed() const {
	// Released buttons are erased from the set, so any entry means a held one.
	const auto pad_held = [](const auto &p_pad) { return !p_pad.second.buttons.empty(); };
	const auto action_held = [](const auto &p_action) { return p_action.second.pressed; };
	return !input().keys.empty() || input().mouse_buttons ||
			std::any_of(input().joypads.begin(), input().joypads.end(), pad_held) ||
			std::any_of(input().actions.begin(), input().actions.end(), action_held);
}
bool Input::is_key_pressed(Key p_keycode) const { return input().keys.count(p_keycode) > 0; }
bool Input::is_physical_key_pressed(Key p_keycode) const { return input().physical_keys.count(p_keycode) > 0; }
bool Input::is_mouse_button_pressed(MouseButton p_button) const {
	// Button 0 is no button and would make the shift negative, so it is left out first.
	return p_button > 0 && (input().mouse_buttons >> (p_button - 1) & 1);
}
BitField<MouseButtonMask> Input::get_mouse_button_mask() const { return input().mouse_buttons; }
Vector2 Input::get_last_mouse_velocity() { return input().mouse_velocity; }
void Input::set_mouse_mode(Input::MouseMode p_mode) {
	// MOUSE_MODE_MAX is only the number of modes and is refused.
	ERR_FAIL_INDEX((int)p_mode, (int)MOUSE_MODE_MAX);
	input().mouse_mode = p_mode;
}
Input::MouseMode Input::get_mouse_mode() const { return input().mouse_mode; }
void Input::warp_mouse(const Vector2 &p_position) {
	// The main loop need not be a scene tree; without one there is no window to warp in, and
	// nothing happens.
	if (SceneTree *tree = cast_to<SceneTree>(state().main_loop)) {
		tree->get_root()->warp_mouse(p_position);
	}
}
void Input::set_default_cursor_shape(Input::CursorShape p_shape) { input().cursor = p_shape; }
Input::CursorShape Input::get_current_cursor_shape() const { return input().cursor; }
void Input::set_custom_mouse_cursor(
		const Ref<Resource> &p_image, Input::CursorShape p_shape, const Vector2 &p_hotspot) {
	engine::display().cursors[p_shape] = p_image;
}

bool Input::is_joy_known(int32_t p_device) { return input().joypads.count(p_device) > 0; }
bool Input::is_joy_button_pressed(int32_t p_device, JoyButton p_button) const {
	// find() and not operator[], so that asking about an unknown pad doesn't make it known.
	const auto pad = input().joypads.find(p_device);
	return pad != input().joypads.end() && pad->second.buttons.count(p_button);
}
float Input::get_joy_axis(int32_t p_device, JoyAxis p_axis) const {
	const auto pad = input().joypads.find(p_device);
	if (pad == input().joypads.end()) {
		return 0.0;
	}
	// An axis that hasn't sent an event yet reads 0, the middle.
	const auto axis = pad->second.axes.find(p_axis);
	return axis == pad->second.axes.end() ? 0.0 : axis->second;
}
String Input::get_joy_name(int32_t p_device) {
	// Asked first because the operator[] below would otherwise add the device.
	if (!is_joy_known(p_device)) {
		return String();
	}
	const String &name = input().joypads[p_device].name;
	// A pad without a name is called by its number, such as "Gamepad 2".
	return name.is_empty() ? "Gamepad " + String::num_int64(p_device) : name;
}
TypedArray<int64_t> Input::get_connected_joypads() {
	TypedArray<int64_t> devices;
	// The map is sorted, so the devices come out in rising order.
	for (const auto &[device, pad] : input().joypads) {
		devices.push_back(device);
	}
	return devices;
}
void Input::start_joy_vibration(int32_t p_device, float p_weak_magnitude, float p_strong_magnitude, float p_duration) {
	// A magnitude outside 0 to 1 drops the whole call without an error, and a vibration set
	// earlier stays.
	const bool in_range = p_weak_magnitude >= 0.0 && p_weak_magnitude <= 1.0 && p_strong_magnitude >= 0.0 &&
			p_strong_magnitude <= 1.0;
	if (in_range && is_joy_known(p_device)) {
		input().joypads[p_device].vibration = {p_weak_magnitude, p_strong_magnitude, p_duration};
	}
}
void Input::stop_joy_vibration(int32_t p_device) {
	if (is_joy_known(p_device)) {
		input().joypads[p_device].vibration = {};
	}
}
Vector2 Input::get_joy_vibration_strength(int32_t p_device) {
	if (!is_joy_known(p_device)) {
		return Vector2();
	}
	// These are the values as started. No time runs off here: they stay until stop_joy_vibration
	// or the next start.
	const engine::Vibration &vibration = input().joypads[p_device].vibration;
	return Vector2(vibration.weak, vibration.strong);
}
float Input::get_joy_vibration_duration(int32_t p_device) {
	return is_joy_known(p_device) ? input().joypads[p_device].vibration.seconds : 0.0;
}
void Input::vibrate_handheld(int32_t p_duration_ms, float p_amplitude) {
	// Both strengths get the one amplitude, and 500 ms become 0.5 seconds. Calls are collected in
	// a list and don't replace each other.
	input().handheld_vibrations.push_back({p_amplitude, p_amplitude, p_duration_ms / 1000.0});
}

// The four sensors return what their setters stored last, and a zero vector before that.
Vector3 Input::get_gravity() const { return input().gravity; }
Vector3 Input::get_accelerometer() const { return input().accelerometer; }
Vector3 Input::get_magnetometer() const { return input().magnetometer; }
Vector3 Input::get_gyroscope() const { return input().gyroscope; }
void Input::set_gravity(const Vector3 &p_value) { input().gravity = p_value; }
void Input::set_accelerometer(const Vector3 &p_value) { input().accelerometer = p_value; }
void Input::set_magnetometer(const Vector3 &p_value) { input().magnetometer = p_value; }
void Input::set_gyroscope(const Vector3 &p_value) { input().gyroscope = p_value; }

void Input::_bind_methods() {
	ClassDB::bind_method(D_METHOD("is_anything_pressed"), &Input::is_anything_pressed);
	ClassDB::bind_method(D_METHOD("is_key_pressed", "keycode"), &Input::is_key_pressed);
	ClassDB::bind_method(D_METHOD("is_physical_key_pressed", "keycode"), &Input::is_physical_key_pressed);
	ClassDB::bind_method(D_METHOD("is_mouse_button_pressed", "button"), &Input::is_mouse_button_pressed);
	ClassDB::bind_method(D_METHOD("is_joy_button_pressed", "device", "button"), &Input::is_joy_button_pressed);
	ClassDB::bind_method(
			D_METHOD("is_action_pressed", "action", "exact_match"), &Input::is_action_pressed, DEFVAL(false));
	ClassDB::bind_method(
			D_METHOD("is_action_just_pressed", "action", "exact_match"), &Input::is_action_just_pressed, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("is_action_just_released", "action", "exact_match"), &Input::is_action_just_released,
			DEFVAL(false));
	ClassDB::bind_method(
			D_METHOD("get_action_strength", "action", "exact_match"), &Input::get_action_strength, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("get_action_raw_strength", "action", "exact_match"), &Input::get_action_raw_strength,
			DEFVAL(false));
	ClassDB::bind_method(D_METHOD("get_axis", "negative_action", "positive_action"), &Input::get_axis);
	// The default of -1.0 makes get_vector take the dead zone from the input map.
	ClassDB::bind_method(D_METHOD("get_vector", "negative_x", "positive_x", "negative_y", "positive_y", "deadzone"),
			&Input::get_vector, DEFVAL(-1.0));
	ClassDB::bind_method(D_METHOD("is_joy_known", "device"), &Input::is_joy_known);
	ClassDB::bind_method(D_METHOD("get_joy_axis", "device", "axis"), &Input::get_joy_axis);
	ClassDB::bind_method(D_METHOD("get_joy_name", "device"), &Input::get_joy_name);
	ClassDB::bind_method(D_METHOD("get_connected_joypads"), &Input::get_connected_joypads);
	ClassDB::bind_method(D_METHOD("get_joy_vibration_strength", "device"), &Input::get_joy_vibration_strength);
	ClassDB::bind_method(D_METHOD("get_joy_vibration_duration", "device"), &Input::get_joy_vibration_duration);
	ClassDB::bind_method(D_METHOD("start_joy_vibration", "device", "weak_magnitude", "strong_magnitude", "duration"),
			&Input::start_joy_vibration, DEFVAL(0));
	ClassDB::bind_method(D_METHOD("stop_joy_vibration", "device"), &Input::stop_joy_vibration);
	ClassDB::bind_method(D_METHOD("vibrate_handheld", "duration_ms", "amplitude"), &Input::vibrate_handheld,
			DEFVAL(500), DEFVAL(-1.0));
	ClassDB::bind_method(D_METHOD("get_gravity"), &Input::get_gravity);
	ClassDB::bind_method(D_METHOD("get_accelerometer"), &Input::get_accelerometer);
	ClassDB::bind_method(D_METHOD("get_magnetometer"), &Input::get_magnetometer);
	ClassDB::bind_method(D_METHOD("get_gyroscope"), &Input::get_gyroscope);
	ClassDB::bind_method(D_METHOD("set_gravity", "value"), &Input::set_gravity);
	ClassDB::bind_method(D_METHOD("set_accelerometer", "value"), &Input::set_accelerometer);
	ClassDB::bind_method(D_METHOD("set_magnetometer", "value"), &Input::set_magnetometer);
	ClassDB::bind_method(D_METHOD("set_gyroscope", "value"), &Input::set_gyroscope);
	ClassDB::bind_method(D_METHOD("get_last_mouse_velocity"), &Input::get_last_mouse_velocity);
	ClassDB::bind_method(D_METHOD("get_mouse_button_mask"), &Input::get_mouse_button_mask);
	ClassDB::bind_method(D_METHOD("set_mouse_mode", "mode"), &Input::set_mouse_mode);
	ClassDB::bind_method(D_METHOD("get_mouse_mode"), &Input::get_mouse_mode);
	ClassDB::bind_method(D_METHOD("warp_mouse", "position"), &Input::warp_mouse);
	ClassDB::bind_method(D_METHOD("action_press", "action", "strength"), &Input::action_press, DEFVAL(1.0));
	ClassDB::bind_method(D_METHOD("action_release", "action"), &Input::action_release);
	ClassDB::bind_method(
			D_METHOD("set_default_cursor_shape", "shape"), &Input::set_default_cursor_shape, DEFVAL(CURSOR_ARROW));
	ClassDB::bind_method(D_METHOD("get_current_cursor_shape"), &Input::get_current_cursor_shape);
	ClassDB::bind_method(D_METHOD("set_custom_mouse_cursor", "image", "shape", "hotspot"),
			&Input::set_custom_mouse_cursor, DEFVAL(CURSOR_ARROW), DEFVAL(Vector2(0, 0)));
	ClassDB::bind_method(D_METHOD("parse_input_event", "event"), &Input::parse_input_event);
	ClassDB::bind_method(D_METHOD("set_emulate_mouse_from_touch", "enable"), &Input::set_emulate_mouse_from_touch);
	ClassDB::bind_method(D_METHOD("is_emulating_mouse_from_touch"), &Input::is_emulating_mouse_from_touch);
	ClassDB::bind_method(D_METHOD("set_use_accumulated_input", "enable"), &Input::set_use_accumulated_input);
	ClassDB::bind_method(D_METHOD("is_using_accumulated_input"), &Input::is_using_accumulated_input);
	ClassDB::bind_method(D_METHOD("flush_buffered_events"), &Input::flush_buffered_events);

	// The names stand for 0, 1, 2 and so on by their place, so they must keep the order of the
	// MouseMode values.
	ADD_PROPERTY(PropertyInfo(Variant::INT, "mouse_mode", PROPERTY_HINT_ENUM,
						 "Visible,Hidden,Captured,Confined,Confined Hidden"),
			"set_mouse_mode", "get_mouse_mode");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "emulate_mouse_from_touch"), "set_emulate_mouse_from_touch",
			"is_emulating_mouse_from_touch");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "use_accumulated_input"), "set_use_accumulated_input",
			"is_using_accumulated_input");
	// set_joypad_connected emits this with the device first, so the order here must be the same.
	ADD_SIGNAL(MethodInfo(
			"joy_connection_changed", PropertyInfo(Variant::INT, "device"), PropertyInfo(Variant::BOOL, "connected")));

	BIND_ENUM_CONSTANT(MOUSE_MODE_VISIBLE);
	BIND_ENUM_CONSTANT(MOUSE_MODE_HIDDEN);
	BIND_ENUM_CONSTANT(MOUSE_MODE_CAPTURED);
	BIND_ENUM_CONSTANT(MOUSE_MODE_CONFINED);
	BIND_ENUM_CONSTANT(MOUSE_MODE_CONFINED_HIDDEN);
	BIND_ENUM_CONSTANT(MOUSE_MODE_MAX);
	BIND_ENUM_CONSTANT(CURSOR_ARROW);
	BIND_ENUM_CONSTANT(CURSOR_IBEAM);
	BIND_ENUM_CONSTANT(CURSOR_POINTING_HAND);
	BIND_ENUM_CONSTANT(CURSOR_CROSS);
	BIND_ENUM_CONSTANT(CURSOR_WAIT);
	BIND_ENUM_CONSTANT(CURSOR_BUSY);
	BIND_ENUM_CONSTANT(CURSOR_DRAG);
	BIND_ENUM_CONSTANT(CURSOR_CAN_DROP);
	BIND_ENUM_CONSTANT(CURSOR_FORBIDDEN);
	BIND_ENUM_CONSTANT(CURSOR_VSIZE);
	BIND_ENUM_CONSTANT(CURSOR_HSIZE);
	BIND_ENUM_CONSTANT(CURSOR_BDIAGSIZE);
	BIND_ENUM_CONSTANT(CURSOR_FDIAGSIZE);
	BIND_ENUM_CONSTANT(CURSOR_MOVE);
	BIND_ENUM_CONSTANT(CURSOR_VSPLIT);
	BIND_ENUM_CONSTANT(CURSOR_HSPLIT);
	BIND_ENUM_CONSTANT(CURSOR_HELP);
}

} // namespace godot
