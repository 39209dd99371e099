// Convex polygons that can be walked on in the 3D world.
#pragma once

#include <godot_cpp/core/navigation_twins.hpp>

namespace godot {

class NavigationMesh : public WalkableSurface<PackedVector3Array> {
	GDCLASS(NavigationMesh, Resource)

protected:
	static void _bind_methods();
};

} // namespace godot
