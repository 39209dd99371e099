// A gamepad stick or trigger moved.
#pragma once

#include <godot_cpp/classes/input_event.hpp>

namespace godot {

// Pairs one axis with its value. No pressed flag is stored, so pressed_now() cannot simply hand
// one back as a button event does.
class InputEventJoypadMotion : public InputEvent {
	GDCLASS(InputEventJoypadMotion, InputEvent)

	JoyAxis axis = JOY_AXIS_LEFT_X;
	double axis_value = 0.0;

public:
	void set_axis(JoyAxis p_axis);
	JoyAxis get_axis() const;
	void set_axis_value(float p_axis_value);
	float get_axis_value() const;

protected:
	static void _bind_methods();
	bool pressed_now() const override;
	bool for_actions() const override { return true; }
	// The dead zone comes in with the call; the event keeps no threshold of its own.
	bool answers(const InputEvent *p_event, bool p_exact, double p_dead_zone, Answer &r_answer) const override;
};

} // namespace godot
