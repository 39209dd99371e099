// The everyday material of 3D surfaces.
#include <godot_cpp/classes/standard_material3d.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(StandardMaterial3D)

namespace godot {

void StandardMaterial3D::_bind_methods() {}

} // namespace godot
