// Tints everything on its canvas.
#include <godot_cpp/classes/canvas_modulate.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(CanvasModulate)

namespace godot {

void CanvasModulate::_bind_methods() { BIND_VALUE(color); }

} // namespace godot
