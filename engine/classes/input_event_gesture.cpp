// The base of what fingers do together on a trackpad.
#include <godot_cpp/classes/input_event_gesture.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(InputEventGesture)

namespace godot {

void InputEventGesture::_bind_methods() { BIND_VALUE(position); }

} // namespace godot
