// A mouse button or wheel pressed or let go.
#pragma once

#include <godot_cpp/classes/input_event_mouse.hpp>

namespace godot {

// Describes a change of one button on top of the mask and positions of InputEventMouse. Press and
// cancel are two flags, which the base class reads through pressed_now() and was_canceled().
class InputEventMouseButton : public InputEventMouse {
	GDCLASS(InputEventMouseButton, InputEventMouse)

	double factor = 1.0;
	// A fresh event names no button until this is set.
	MouseButton button_index = MOUSE_BUTTON_NONE;
	bool pressed = false;
	bool canceled = false;
	bool double_click = false;

public:
	void set_factor(float p_factor);
	float get_factor() const;
	void set_button_index(MouseButton p_button_index);
	MouseButton get_button_index() const;
	void set_pressed(bool p_pressed);
	void set_canceled(bool p_canceled);
	void set_double_click(bool p_double_click);
	bool is_double_click() const;

protected:
	static void _bind_methods();
	bool pressed_now() const override { return pressed; }
	bool was_canceled() const override { return canceled; }
	bool for_actions() const override { return true; }
	bool answers(const InputEvent *p_event, bool p_exact, double p_dead_zone, Answer &r_answer) const override;
	// Const, so this event's own position stays as it is; the caller has to go on with the
	// returned event.
	Ref<InputEvent> moved_by(const Transform2D &p_xform, const Vector2 &p_offset) const override;
	String text() const override;
};

} // namespace godot
