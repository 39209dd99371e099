// Two fingers moved over a trackpad, to scroll.
#pragma once

#include <godot_cpp/classes/input_event_gesture.hpp>

namespace godot {

class InputEventPanGesture : public InputEventGesture {
	GDCLASS(InputEventPanGesture, InputEventGesture)

	ENGINE_VALUE(Vector2, delta)

protected:
	static void _bind_methods();
};

} // namespace godot
