// A spot in a level that shows only in the editor.
#include <godot_cpp/classes/marker2d.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(Marker2D)

namespace godot {

void Marker2D::_bind_methods() { BIND_VALUE(gizmo_extents, PROPERTY_HINT_RANGE, "0,1000,0.1,or_greater"); }

} // namespace godot
