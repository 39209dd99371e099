// The base of what a mouse does.
#pragma once

#include <godot_cpp/classes/input_event_with_modifiers.hpp>

namespace godot {

// Adds the mask of held buttons and two positions to the modifiers, for the mouse events derived
// from it. It leaves moved_by() to them.
class InputEventMouse : public InputEventWithModifiers {
	GDCLASS(InputEventMouse, InputEventWithModifiers)

	BitField<MouseButtonMask> button_mask = 0;
	// Has its own setter, apart from global_position; setting one field here does not imply the
	// other.
	Vector2 position;
	Vector2 global_position;

public:
	void set_button_mask(BitField<MouseButtonMask> p_button_mask);
	BitField<MouseButtonMask> get_button_mask() const;
	void set_position(const Vector2 &p_position);
	Vector2 get_position() const;
	void set_global_position(const Vector2 &p_global_position);
	Vector2 get_global_position() const;

protected:
	static void _bind_methods();
};

} // namespace godot
