// A sun for the whole 2D world.
#include <godot_cpp/classes/directional_light2d.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(DirectionalLight2D)

namespace godot {

void DirectionalLight2D::_bind_methods() {
	BIND_VALUE(height);
	BIND_VALUE(max_distance);
}

} // namespace godot
