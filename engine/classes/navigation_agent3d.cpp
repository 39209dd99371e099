// Finds its parent's way through the 3D world.
#include <godot_cpp/classes/navigation_agent3d.hpp>

#include "core/navigation/twins.inl"

ENGINE_CLASS(NavigationAgent3D)

namespace godot {

template class NavigationAgent<Vector3>;

void NavigationAgent3D::_bind_methods() {
	bind_agent<NavigationAgent3D>(PROPERTY_HINT_LAYERS_3D_NAVIGATION);
	BIND_VALUE(path_height_offset);
}

} // namespace godot
