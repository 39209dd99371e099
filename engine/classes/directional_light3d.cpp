// A sun for the whole 3D world.
#include <godot_cpp/classes/directional_light3d.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(DirectionalLight3D)

namespace godot {

void DirectionalLight3D::_bind_methods() {}

} // namespace godot
