// A key pressed, held or let go.
#pragma once

#include <godot_cpp/classes/input_event_with_modifiers.hpp>

namespace godot {

// Keeps three key codes side by side, with the typed character and the press state, on top of the
// modifiers and window id that it inherits. The base class reaches them through overrides: echo
// answers repeated(), pressed answers pressed_now(), and text() goes through as_text_keycode().
class InputEventKey : public InputEventWithModifiers {
	GDCLASS(InputEventKey, InputEventWithModifiers)

	bool pressed = false;
	Key keycode = KEY_NONE;
	Key physical_keycode = KEY_NONE;
	Key key_label = KEY_NONE;
	// 64 bits hold any Unicode code point; 0 stands until a character is set.
	int64_t unicode = 0;
	KeyLocation location = KEY_LOCATION_UNSPECIFIED;
	// Kept apart from pressed, so both can be true at once, as for the repeats of a held key.
	bool echo = false;

public:
	void set_pressed(bool p_pressed);
	void set_keycode(Key p_keycode);
	Key get_keycode() const;
	void set_physical_keycode(Key p_physical_keycode);
	Key get_physical_keycode() const;
	void set_key_label(Key p_key_label);
	Key get_key_label() const;
	void set_unicode(int64_t p_unicode);
	int64_t get_unicode() const;
	void set_location(KeyLocation p_location);
	KeyLocation get_location() const;
	void set_echo(bool p_echo);
	Key get_keycode_with_modifiers() const;
	String as_text_keycode() const;

protected:
	static void _bind_methods();
	bool pressed_now() const override { return pressed; }
	bool repeated() const override { return echo; }
	bool for_actions() const override { return true; }
	bool answers(const InputEvent *p_event, bool p_exact, double p_dead_zone, Answer &r_answer) const override;
	String text() const override { return as_text_keycode(); }
};

} // namespace godot
