// Finds its parent's way through the 2D world.
#pragma once

#include <godot_cpp/core/navigation_twins.hpp>

namespace godot {

class NavigationAgent2D : public NavigationAgent<Vector2> {
	GDCLASS(NavigationAgent2D, Node)

protected:
	static void _bind_methods();
};

} // namespace godot
