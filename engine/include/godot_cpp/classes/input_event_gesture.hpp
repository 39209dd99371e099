// The base of what fingers do together on a trackpad.
#pragma once

#include <godot_cpp/classes/input_event_with_modifiers.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class InputEventGesture : public InputEventWithModifiers {
	GDCLASS(InputEventGesture, InputEventWithModifiers)

	ENGINE_VALUE(Vector2, position)

protected:
	static void _bind_methods();
};

} // namespace godot
