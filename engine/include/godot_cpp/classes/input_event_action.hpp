// An action of the input map, pressed or let go by the game itself.
#pragma once

#include <godot_cpp/classes/input_event.hpp>

namespace godot {

class InputEventAction : public InputEvent {
	GDCLASS(InputEventAction, InputEvent)

	StringName action;
	bool pressed = false;
	double strength = 1.0;
	int32_t event_index = -1;

public:
	void set_action(const StringName &p_action);
	StringName get_action() const;
	void set_pressed(bool p_pressed);
	void set_strength(float p_strength);
	float get_strength() const;
	void set_event_index(int32_t p_event_index);
	int32_t get_event_index() const;

protected:
	static void _bind_methods();
	bool pressed_now() const override { return pressed; }
	bool for_actions() const override { return true; }
	bool answers(const InputEvent *p_event, bool p_exact, double p_dead_zone, Answer &r_answer) const override;
};

} // namespace godot
