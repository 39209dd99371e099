// A place in the scene for a drawn line.
#include <godot_cpp/classes/path2d.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/curve2d.hpp>

ENGINE_CLASS(Path2D)

namespace godot {

ENGINE_RESOURCE_ACCESS(Path2D, Curve2D, curve)

void Path2D::_bind_methods() { BIND_VALUE(curve, PROPERTY_HINT_RESOURCE_TYPE, "Curve2D"); }

} // namespace godot
