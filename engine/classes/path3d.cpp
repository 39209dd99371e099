// A place in the scene for a drawn line.
#include <godot_cpp/classes/path3d.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/curve3d.hpp>

ENGINE_CLASS(Path3D)

namespace godot {

ENGINE_RESOURCE_ACCESS(Path3D, Curve3D, curve)

void Path3D::_bind_methods() { BIND_VALUE(curve, PROPERTY_HINT_RESOURCE_TYPE, "Curve3D"); }

} // namespace godot
