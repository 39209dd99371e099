// Ground of the 2D world on which agents find their ways.
#include <godot_cpp/classes/navigation_region2d.hpp>

#include "core/navigation/twins.inl"

#include <godot_cpp/classes/navigation_polygon.hpp>

ENGINE_CLASS(NavigationRegion2D)

namespace godot {

template class NavigationRegion<Node2D, NavigationPolygon>;

void NavigationRegion2D::set_navigation_polygon(const Ref<NavigationPolygon> &p_navigation_polygon) {
	set_surface(p_navigation_polygon);
}
Ref<NavigationPolygon> NavigationRegion2D::get_navigation_polygon() const { return get_surface(); }

void NavigationRegion2D::_bind_methods() {
	BIND_VALUE(navigation_polygon);
	bind_region<NavigationRegion2D>(PROPERTY_HINT_LAYERS_2D_NAVIGATION);
}

} // namespace godot
