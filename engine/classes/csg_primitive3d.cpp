// The base of solids that a few numbers describe.
#include <godot_cpp/classes/csg_primitive3d.hpp>

#include "core/engine_class.hpp"

ENGINE_ABSTRACT_CLASS(CSGPrimitive3D)

namespace godot {

void CSGPrimitive3D::_bind_methods() { BIND_VALUE(flip_faces); }

} // namespace godot
