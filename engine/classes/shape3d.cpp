// What a collision object in the 3D world is made of: the base of all shapes.
#include <godot_cpp/classes/shape3d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/space.hpp"

ENGINE_ABSTRACT_CLASS(Shape3D)

namespace godot {

void Shape3D::_bind_methods() {}

} // namespace godot
