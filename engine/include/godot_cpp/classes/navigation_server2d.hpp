// Finds ways through the 2D world.
#pragma once

#include <godot_cpp/core/navigation_twins.hpp>

namespace godot {

class NavigationServer2D : public NavigationServer<PackedVector2Array, Vector2> {
	GDCLASS(NavigationServer2D, Object)

public:
	static NavigationServer2D *get_singleton();

protected:
	static void _bind_methods();
};

} // namespace godot
