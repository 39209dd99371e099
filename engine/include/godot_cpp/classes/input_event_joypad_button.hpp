// A gamepad button pressed or let go.
#pragma once

#include <godot_cpp/classes/input_event.hpp>

namespace godot {

// Carries one button's state as plain values and answers the base class through overrides:
// pressed_now() hands back the stored flag, and for_actions() is true whichever button it is.
class InputEventJoypadButton : public InputEvent {
	GDCLASS(InputEventJoypadButton, InputEvent)

	JoyButton button_index = JOY_BUTTON_A;
	// Held as a double, but the setter and getter pass a float, so a caller gets float precision
	// at best.
	double pressure = 0.0;
	bool pressed = false;

public:
	void set_button_index(JoyButton p_button_index);
	JoyButton get_button_index() const;
	void set_pressure(float p_pressure);
	float get_pressure() const;
	void set_pressed(bool p_pressed);

protected:
	static void _bind_methods();
	bool pressed_now() const override { return pressed; }
	bool for_actions() const override { return true; }
	bool answers(const InputEvent *p_event, bool p_exact, double p_dead_zone, Answer &r_answer) const override;
};

} // namespace godot
