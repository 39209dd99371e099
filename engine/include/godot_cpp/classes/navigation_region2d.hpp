// Ground of the 2D world on which agents find their ways.
#pragma once

#include <godot_cpp/core/navigation_twins.hpp>

namespace godot {

class NavigationPolygon;

class NavigationRegion2D : public NavigationRegion<Node2D, NavigationPolygon> {
	GDCLASS(NavigationRegion2D, Node2D)

public:
	void set_navigation_polygon(const Ref<NavigationPolygon> &p_navigation_polygon);
	Ref<NavigationPolygon> get_navigation_polygon() const;

protected:
	static void _bind_methods();
};

} // namespace godot
