// Convex polygons that can be walked on in the 2D world.
#pragma once

#include <godot_cpp/core/navigation_twins.hpp>

namespace godot {

class NavigationPolygon : public WalkableSurface<PackedVector2Array> {
	GDCLASS(NavigationPolygon, Resource)

protected:
	static void _bind_methods();
};

} // namespace godot
