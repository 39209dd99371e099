// Helps its parent find ways and keep clear of others in the 2D world.
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class NavigationAgent2D : public Node {
	GDCLASS(NavigationAgent2D, Node)

	ENGINE_VALUE(float, path_desired_distance, 20.0f)
	ENGINE_VALUE(float, target_desired_distance, 10.0f)
	ENGINE_VALUE(uint32_t, navigation_layers, 1)
	ENGINE_VALUE(Vector2, velocity)
	ENGINE_VALUE(bool, avoidance_enabled, false)
	ENGINE_VALUE(float, radius, 10.0f)
	ENGINE_VALUE(float, max_speed, 100.0f)

protected:
	static void _bind_methods();
};

} // namespace godot
