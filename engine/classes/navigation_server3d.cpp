// Finds ways through the 3D world.
#include <godot_cpp/classes/navigation_server3d.hpp>

#include "core/navigation/twins.inl"

ENGINE_SINGLETON(NavigationServer3D)

namespace godot {

template class NavigationServer<PackedVector3Array, Vector3>;

void NavigationServer3D::_bind_methods() { bind_navigation_server<NavigationServer3D>(); }

} // namespace godot
