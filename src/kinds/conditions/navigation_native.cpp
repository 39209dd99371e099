// How the condition about ways over the navigation mesh is answered while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/conditions/navigation.h"
#include "kinds/steering.h"
#include "world/ways.h"

#include <godot_cpp/classes/navigation_agent2d.hpp>
#include <godot_cpp/classes/navigation_server2d.hpp>
#include <godot_cpp/classes/navigation_server3d.hpp>

namespace {

/// A character that walks on a floor has arrived when it is level with its goal; one that floats is seen from above.
bool has_arrived(Node *agent) {
	if (ask_agent(agent, SC_NAME("is_navigation_finished")).booleanize()) {
		return true;
	}
	const Node *body = agent->get_parent();
	const Variant goal = agent->get(SC_NAME("target_position"));
	const CharacterBody2D *flat = Object::cast_to<CharacterBody2D>(body);
	const bool floats = flat && flat->get_motion_mode() == CharacterBody2D::MOTION_MODE_FLOATING;
	return has_place(body) && !is_null_or_freed(goal) &&
			ai_distance(body, goal, !floats) <= (double)agent->get(SC_NAME("target_desired_distance"));
}

bool is_node_named(Object *condition) {
	return !((StringName)SC_SETTING(condition, to_node_variable)).is_empty() ||
			!((NodePath)SC_SETTING(condition, to_node_path)).is_empty();
}

/// Nil when nothing gives a place.
Variant place_asked_about(SCMachineBase *machine, Object *condition) {
	if (is_node_named(condition)) {
		return place_meant_by(
				picked_node(machine, SC_SETTING(condition, to_node_variable), SC_SETTING(condition, to_node_path)));
	}
	const Variant typed_in = SC_SETTING(condition, to);
	const StringName variable = SC_SETTING(condition, to_variable);
	if (!variable.is_empty()) {
		return place_meant_by(machine->get_value(variable, typed_in));
	}
	return to_vector3(typed_in).is_zero_approx() ? Variant() : place_meant_by(typed_in);
}

/// Whether the way over the mesh ends this near to the goal.
template <typename Server, typename V>
bool leads_to(const RID &map, const V &from, const V &goal, double near_enough) {
	const auto way = Server::get_singleton()->map_get_path(map, from, goal, true, 1);
	return !way.is_empty() && way[way.size() - 1].distance_to(goal) <= near_enough;
}

bool can_get_to(Node *agent, const Variant &goal) {
	const RID map = built_map_of(agent);
	if (!map.is_valid()) {
		return false;
	}
	const Variant from = node_position(agent->get_parent());
	const double near_enough = agent->get(SC_NAME("target_desired_distance"));
	return Object::cast_to<NavigationAgent2D>(agent) || is_2d_node(agent)
			? leads_to<NavigationServer2D>(map, to_vector2(from), to_vector2(goal), std::max(near_enough, 1.0))
			: leads_to<NavigationServer3D>(
					  map, to_vector3(from), ground_below(map, to_vector3(goal)), std::max(near_enough, 0.1));
}

bool check_navigation_reachable(SCMachineBase *machine, Object *condition) {
	const auto warn = [&](SCNavigationReachableCondition::Problem problem) {
		warn_condition_once(machine, condition, SC_NAME("_warn_navigation_reachable"), problem);
		return false;
	};
	Node *agent = agent_for(machine, SC_SETTING(condition, agent_path), machine_target(machine));
	if (!agent) {
		return warn(SCNavigationReachableCondition::NO_AGENT);
	}
	if ((bool)SC_SETTING(condition, it_has_arrived)) {
		return has_arrived(agent);
	}
	const Variant goal = place_asked_about(machine, condition);
	if (goal.get_type() == Variant::NIL) {
		return warn(is_node_named(condition) ? SCNavigationReachableCondition::NO_NODE
											 : SCNavigationReachableCondition::NO_PLACE);
	}
	return is_mesh_to_come(agent, machine->state_time()) || can_get_to(agent, goal);
}

} // namespace

SC_NATIVES(navigation) { register_native_condition("SCNavigationReachableCondition", &check_navigation_reachable); }
