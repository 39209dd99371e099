// A spot in a level that shows only in the editor.
#include <godot_cpp/classes/marker3d.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(Marker3D)

namespace godot {

void Marker3D::_bind_methods() { BIND_VALUE(gizmo_extents, PROPERTY_HINT_RANGE, "0,1000,0.1,or_greater"); }

} // namespace godot
