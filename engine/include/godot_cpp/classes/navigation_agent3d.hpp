// Finds its parent's way through the 3D world.
#pragma once

#include <godot_cpp/core/navigation_twins.hpp>

namespace godot {

class NavigationAgent3D : public NavigationAgent<Vector3> {
	GDCLASS(NavigationAgent3D, Node)

public:
	void set_path_height_offset(float p_path_height_offset) { path_height_offset = p_path_height_offset; }
	float get_path_height_offset() const { return path_height_offset; }

protected:
	static void _bind_methods();
};

} // namespace godot
