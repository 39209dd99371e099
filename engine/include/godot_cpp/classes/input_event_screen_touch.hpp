// A finger put on the screen or taken off.
#pragma once

#include <godot_cpp/classes/input_event_from_window.hpp>

namespace godot {

// Describes one finger's contact, with press, cancel and double tap as three separate flags. It
// does not override for_actions(), so the base class's answer holds for touches, unlike for keys
// and buttons.
class InputEventScreenTouch : public InputEventFromWindow {
	GDCLASS(InputEventScreenTouch, InputEventFromWindow)

	int32_t index = 0;
	Vector2 position;
	bool pressed = false;
	// Reported by was_canceled() as it stands, without a look at pressed.
	bool canceled = false;
	bool double_tap = false;

public:
	void set_index(int32_t p_index);
	int32_t get_index() const;
	void set_position(const Vector2 &p_position);
	Vector2 get_position() const;
	void set_pressed(bool p_pressed);
	void set_canceled(bool p_canceled);
	void set_double_tap(bool p_double_tap);
	bool is_double_tap() const;

protected:
	static void _bind_methods();
	bool pressed_now() const override { return pressed; }
	bool was_canceled() const override { return canceled; }
	Ref<InputEvent> moved_by(const Transform2D &p_xform, const Vector2 &p_offset) const override;
};

} // namespace godot
