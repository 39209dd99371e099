// A rectangle of one colour.
#include <godot_cpp/classes/color_rect.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(ColorRect)

namespace godot {

void ColorRect::_bind_methods() { BIND_VALUE(color); }

} // namespace godot
