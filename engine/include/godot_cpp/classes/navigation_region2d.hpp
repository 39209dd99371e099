// Ground of the 2D world on which agents find their ways.
#pragma once

#include <godot_cpp/classes/navigation_polygon.hpp>

namespace godot {

class NavigationRegion2D : public NavigationRegion<Node2D, NavigationPolygon> {
	GDCLASS(NavigationRegion2D, Node2D)

public:
	void set_navigation_polygon(const Ref<NavigationPolygon> &p_navigation_polygon) {
		set_surface(p_navigation_polygon);
	}
	Ref<NavigationPolygon> get_navigation_polygon() const { return get_surface(); }

protected:
	static void _bind_methods();
};

} // namespace godot
