// Finds its parent's way through the 2D world.
#include <godot_cpp/classes/navigation_agent2d.hpp>

#include "core/navigation/twins.inl"

ENGINE_CLASS(NavigationAgent2D)

namespace godot {

template class NavigationAgent<Vector2>;

void NavigationAgent2D::_bind_methods() { bind_agent<NavigationAgent2D>(PROPERTY_HINT_LAYERS_2D_NAVIGATION); }

} // namespace godot
