// Finds ways through the 2D world.
#include <godot_cpp/classes/navigation_server2d.hpp>

#include "core/navigation/twins.inl"

ENGINE_SINGLETON(NavigationServer2D)

namespace godot {

template class NavigationServer<PackedVector2Array, Vector2>;

void NavigationServer2D::_bind_methods() { bind_navigation_server<NavigationServer2D>(); }

} // namespace godot
