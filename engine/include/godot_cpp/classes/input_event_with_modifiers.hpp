// An input event that Shift, Ctrl, Alt and Meta may go with.
#pragma once

#include <godot_cpp/classes/input_event_from_window.hpp>

namespace godot {

class InputEventWithModifiers : public InputEventFromWindow {
	GDCLASS(InputEventWithModifiers, InputEventFromWindow)

	bool alt_pressed = false;
	bool shift_pressed = false;
	bool ctrl_pressed = false;
	bool meta_pressed = false;

public:
	void set_alt_pressed(bool p_alt_pressed);
	bool is_alt_pressed() const;
	void set_shift_pressed(bool p_shift_pressed);
	bool is_shift_pressed() const;
	void set_ctrl_pressed(bool p_ctrl_pressed);
	bool is_ctrl_pressed() const;
	void set_meta_pressed(bool p_meta_pressed);
	bool is_meta_pressed() const;
	bool is_command_or_control_pressed() const;
	BitField<KeyModifierMask> get_modifiers_mask() const;

protected:
	static void _bind_methods();
	/// Whether the modifiers that a binding asks for are held.
	bool modifiers_match(const InputEventWithModifiers *p_event, bool p_exact) const;
};

} // namespace godot
