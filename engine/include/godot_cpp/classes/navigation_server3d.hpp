// Finds ways through the 3D world.
#pragma once

#include <godot_cpp/core/navigation_twins.hpp>

namespace godot {

class NavigationServer3D : public NavigationServer<PackedVector3Array, Vector3> {
	GDCLASS(NavigationServer3D, Object)

public:
	static NavigationServer3D *get_singleton();

protected:
	static void _bind_methods();
};

} // namespace godot
