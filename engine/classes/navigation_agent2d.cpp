// Helps its parent find ways and keep clear of others in the 2D world.
#include <godot_cpp/classes/navigation_agent2d.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(NavigationAgent2D)

namespace godot {

void NavigationAgent2D::_bind_methods() {
	BIND_VALUE(path_desired_distance);
	BIND_VALUE(target_desired_distance);
	BIND_VALUE(navigation_layers, PROPERTY_HINT_LAYERS_2D_NAVIGATION);
	BIND_VALUE(velocity, PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NO_EDITOR);
	BIND_VALUE(avoidance_enabled);
	BIND_VALUE(radius);
	BIND_VALUE(max_speed);
	ADD_SIGNAL(MethodInfo("path_changed"));
	ADD_SIGNAL(MethodInfo("target_reached"));
	ADD_SIGNAL(MethodInfo("waypoint_reached", PropertyInfo(Variant::DICTIONARY, "details")));
	ADD_SIGNAL(MethodInfo("link_reached", PropertyInfo(Variant::DICTIONARY, "details")));
	ADD_SIGNAL(MethodInfo("navigation_finished"));
	ADD_SIGNAL(MethodInfo("velocity_computed", PropertyInfo(Variant::VECTOR2, "safe_velocity")));
}

} // namespace godot
