// What a player does to keys, gamepads and a touch screen.
#pragma once

#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/input_event_joypad_button.hpp>
#include <godot_cpp/classes/input_event_joypad_motion.hpp>
#include <godot_cpp/classes/input_event_key.hpp>

namespace stage {

using namespace godot;

template <typename T>
Ref<T> new_event(int p_device = 0) {
	Ref<T> event;
	event.instantiate();
	event->set_device(p_device);
	return event;
}

/// The game hears it at once.
inline void happens(const Ref<InputEvent> &p_event) {
	Input::get_singleton()->parse_input_event(p_event);
	Input::get_singleton()->flush_buffered_events();
}

inline void key(Key p_key, bool p_down, bool p_repeats = false) {
	const auto event = new_event<InputEventKey>();
	event->set_keycode(p_key);
	event->set_physical_keycode(p_key);
	event->set_pressed(p_down);
	event->set_echo(p_repeats);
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

} // namespace stage
