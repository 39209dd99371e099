// A finger moved on the screen.
#pragma once

#include <godot_cpp/classes/input_event_from_window.hpp>

namespace godot {

// Comes straight from InputEventFromWindow, so it has a window id but no modifiers and no button
// mask. The index tells the fingers apart when several are down.
class InputEventScreenDrag : public InputEventFromWindow {
	GDCLASS(InputEventScreenDrag, InputEventFromWindow)

	int32_t index = 0;
	Vector2 tilt;
	double pressure = 0.0;
	Vector2 position;
	Vector2 relative;
	Vector2 screen_relative;
	// There is no screen_velocity beside it, as there is for the mouse; only relative has a
	// screen_ form here.
	Vector2 velocity;

public:
	void set_index(int32_t p_index);
	int32_t get_index() const;
	void set_tilt(const Vector2 &p_tilt);
	Vector2 get_tilt() const;
	void set_pressure(float p_pressure);
	float get_pressure() const;
	void set_position(const Vector2 &p_position);
	Vector2 get_position() const;
	void set_relative(const Vector2 &p_relative);
	Vector2 get_relative() const;
	void set_screen_relative(const Vector2 &p_screen_relative);
	Vector2 get_screen_relative() const;
	void set_velocity(const Vector2 &p_velocity);
	Vector2 get_velocity() const;

protected:
	static void _bind_methods();
	// Hands the result back through the Ref, since a const method cannot write to this event's
	// fields.
	Ref<InputEvent> moved_by(const Transform2D &p_xform, const Vector2 &p_offset) const override;
};

} // namespace godot
