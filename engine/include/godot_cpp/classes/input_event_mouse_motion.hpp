// The mouse moved.
#pragma once

#include <godot_cpp/classes/input_event_mouse.hpp>

namespace godot {

// Holds how far and how fast the mouse went, each in a plain and a screen_ form, along with pen
// data. Unlike the button events it overrides neither pressed_now() nor for_actions(), but it has
// take_in() for a later event.
class InputEventMouseMotion : public InputEventMouse {
	GDCLASS(InputEventMouseMotion, InputEventMouse)

	Vector2 tilt;
	double pressure = 0.0;
	bool pen_inverted = false;
	Vector2 relative;
	Vector2 screen_relative;
	Vector2 velocity;
	Vector2 screen_velocity;

public:
	void set_tilt(const Vector2 &p_tilt);
	Vector2 get_tilt() const;
	void set_pressure(float p_pressure);
	float get_pressure() const;
	void set_pen_inverted(bool p_pen_inverted);
	bool get_pen_inverted() const;
	void set_relative(const Vector2 &p_relative);
	Vector2 get_relative() const;
	void set_screen_relative(const Vector2 &p_screen_relative);
	Vector2 get_screen_relative() const;
	void set_velocity(const Vector2 &p_velocity);
	Vector2 get_velocity() const;
	void set_screen_velocity(const Vector2 &p_screen_velocity);
	Vector2 get_screen_velocity() const;

protected:
	static void _bind_methods();
	Ref<InputEvent> moved_by(const Transform2D &p_xform, const Vector2 &p_offset) const override;
	// Not const, while its argument is: this event is the one that may change, and the later one
	// is only read.
	bool take_in(const InputEvent *p_later) override;
};

} // namespace godot
