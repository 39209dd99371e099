// What a player does to keys, the mouse, gamepads and a touch screen.
#pragma once

#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/input_event_joypad_button.hpp>
#include <godot_cpp/classes/input_event_joypad_motion.hpp>
#include <godot_cpp/classes/input_event_key.hpp>
#include <godot_cpp/classes/input_event_mouse_button.hpp>
#include <godot_cpp/classes/input_event_mouse_motion.hpp>
#include <godot_cpp/classes/input_event_screen_drag.hpp>
#include <godot_cpp/classes/input_event_screen_touch.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/window.hpp>

#include <map>
#include <optional>
#include <utility>

using namespace godot;

namespace stage {

/// The engine knows which device keys and mice are, unless one is given.
template <typename T>
Ref<T> new_event(std::optional<int> p_device = {}) {
	Ref<T> event;
	event.instantiate();
	if (p_device) {
		event->set_device(*p_device);
	}
	return event;
}

/// The game hears it at once.
inline void happens(const Ref<InputEvent> &p_event) {
	Input::get_singleton()->parse_input_event(p_event);
	Input::get_singleton()->flush_buffered_events();
}

/// p_letter: what it types.
inline void key(Key p_key, bool p_down, bool p_repeats = false, char32_t p_letter = 0) {
	const auto event = new_event<InputEventKey>();
	event->set_keycode(p_key);
	event->set_physical_keycode(p_key);
	event->set_pressed(p_down);
	event->set_echo(p_repeats);
	event->set_unicode(p_letter);
	happens(event);
}

inline void pad_button(JoyButton p_button, bool p_down, int p_pad = 0) {
	const auto event = new_event<InputEventJoypadButton>(p_pad);
	event->set_button_index(p_button);
	event->set_pressed(p_down);
	happens(event);
}

inline void stick(JoyAxis p_axis, float p_value, int p_pad = 0) {
	const auto event = new_event<InputEventJoypadMotion>(p_pad);
	event->set_axis(p_axis);
	event->set_axis_value(p_value);
	happens(event);
}

inline void mouse_to(Window *p_window, const Vector2 &p_place) {
	const auto event = new_event<InputEventMouseMotion>();
	event->set_position(p_place);
	event->set_global_position(p_place);
	event->set_relative(p_place - p_window->get_mouse_position());
	// On a screen there is a real pointer, too.
	p_window->warp_mouse(p_place);
	happens(event);
}
/// Where the pointer is.
inline void mouse_button(const Window *p_window, bool p_down, MouseButton p_button = MOUSE_BUTTON_LEFT) {
	const auto event = new_event<InputEventMouseButton>();
	event->set_position(p_window->get_mouse_position());
	event->set_global_position(event->get_position());
	event->set_button_index(p_button);
	event->set_factor(1);
	event->set_pressed(p_down);
	happens(event);
}

/// As if the game had been started anew: the keys that players chose are read again.
inline void read_choices_again() {
	ResourceLoader::get_singleton()
			->load("res://addons/tallowmere/runtime/tallowmere_controls.gd")
			->set("_is_read", false);
}

/// Where each finger was last.
inline std::map<int, Vector2> finger_places;

/// A finger comes down on the screen or lifts.
inline void finger(int p_finger, const Vector2 &p_place, bool p_down) {
	finger_places[p_finger] = p_place;
	const auto event = new_event<InputEventScreenTouch>();
	event->set_index(p_finger);
	event->set_position(p_place);
	event->set_pressed(p_down);
	happens(event);
}
inline void finger_to(int p_finger, const Vector2 &p_place) {
	const auto event = new_event<InputEventScreenDrag>();
	event->set_index(p_finger);
	event->set_position(p_place);
	event->set_relative(p_place - std::exchange(finger_places[p_finger], p_place));
	happens(event);
}

} // namespace stage
