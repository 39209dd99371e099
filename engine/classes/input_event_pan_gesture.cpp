// Two fingers moved over a trackpad, to scroll.
#include <godot_cpp/classes/input_event_pan_gesture.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(InputEventPanGesture)

namespace godot {

void InputEventPanGesture::_bind_methods() { BIND_VALUE(delta); }

} // namespace godot
