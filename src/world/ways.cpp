// Maps of ways and places on them; see the header.
#include "world/ways.h"

#include "common/addon_script.h"
#include "common/ids.h"
#include "common/names.h"
#include "common/nodes.h"
#include "common/thresholds.h"
#include "common/twins.h"
#include "common/values.h"
#include "sc_machine_base.h"
#include "world/agents.h"

#include <godot_cpp/classes/navigation_agent2d.hpp>
#include <godot_cpp/classes/navigation_agent3d.hpp>
#include <godot_cpp/classes/navigation_server2d.hpp>
#include <godot_cpp/classes/navigation_server3d.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/world2d.hpp>
#include <godot_cpp/classes/world3d.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <cmath>

template <typename Server>
static bool is_built(const RID &map) {
	return map.is_valid() && Server::get_singleton()->map_get_iteration_id(map) != 0;
}

RID map_of(Node *node) {
	if (!node || !node->is_inside_tree()) {
		return RID();
	}
	RID map;
	if (with_twin<NavigationAgent2D, NavigationAgent3D>(
				node, [&](const auto *agent) { map = agent->get_navigation_map(); })) {
		return map;
	}
	if (node->has_method(SC_NAME("get_navigation_map"))) {
		return node->call(SC_NAME("get_navigation_map"));
	}
	if (const Node2D *flat = Object::cast_to<Node2D>(node)) {
		return flat->get_world_2d()->get_navigation_map();
	}
	const Node3D *deep = Object::cast_to<Node3D>(node);
	return deep ? deep->get_world_3d()->get_navigation_map() : RID();
}

static bool is_in_2d(const Node *node) { return Object::cast_to<NavigationAgent2D>(node) || is_2d_node(node); }

RID built_map_of(Node *node) {
	const RID map = map_of(node);
	return (is_in_2d(node) ? is_built<NavigationServer2D>(map) : is_built<NavigationServer3D>(map)) ? map : RID();
}

bool has_mesh(Node *node) {
	return move_script.call(is_in_2d(node) ? SC_NAME("has_mesh_2d") : SC_NAME("has_mesh_3d"), map_of(node))
			.booleanize();
}

/// A map has its regions some frames before their polygons, and until then the nearest place is the middle of the world.
template <typename Server, typename V>
static bool has_region_near(const RID &map, const V &place) {
	Server *server = Server::get_singleton();
	const RID region = server->map_get_closest_point_owner(map, place);
	if (!region.is_valid() || !server->map_get_regions(map).has(region)) {
		return false;
	}
	// Who makes regions by the server alone has no node for them.
	const uint64_t owner = server->region_get_owner_id(region);
	const Node *node = node_of(owner);
	return owner == 0 || (node && node->is_inside_tree());
}

bool has_ground(Node *node) {
	const RID map = built_map_of(node);
	if (!map.is_valid()) {
		return false;
	}
	const Variant place = node_position(has_place(node) ? node : node->get_parent());
	return is_in_2d(node) ? has_region_near<NavigationServer2D>(map, to_vector2(place))
						  : has_region_near<NavigationServer3D>(map, to_vector3(place));
}

bool is_mesh_to_come(Node *node, double waited) {
	return waited < MESH_COMES_WITHIN && !has_ground(node) && has_mesh(node);
}

Vector2 nearest_on_mesh(const RID &map, const Vector2 &place) {
	return is_built<NavigationServer2D>(map) ? NavigationServer2D::get_singleton()->map_get_closest_point(map, place)
											 : place;
}
Vector3 nearest_on_mesh(const RID &map, const Vector3 &place) {
	return is_built<NavigationServer3D>(map) ? NavigationServer3D::get_singleton()->map_get_closest_point(map, place)
											 : place;
}

Vector3 ground_below(const RID &map, const Vector3 &place) {
	constexpr float STOREY = 3.0f;
	const float height = nearest_on_mesh(map, place).y;
	return std::abs(height - place.y) < STOREY ? Vector3(place.x, height, place.z) : place;
}

Node *agent_for(SCMachineBase *machine, const NodePath &path, const Node *body) {
	Node *agent = path.is_empty() ? navigation_agent_of(body) : machine_node_at(machine, path);
	return agent && agent->is_inside_tree() ? agent : nullptr;
}
Variant ask_agent(Node *agent, const StringName &question) {
	return agent->has_method(question) ? agent->call(question) : Variant();
}

Variant place_meant_by(const Variant &value) {
	if (value.get_type() != Variant::OBJECT) {
		return value;
	}
	const Node *node = live_node(value);
	return node && node->is_inside_tree() ? node_position(node) : Variant();
}

static double between(double least, double most) { return UtilityFunctions::randf_range(least, most); }

Vector2 somewhere_near(const Vector2 &middle, double radius) {
	const Vector2 direction = Vector2(1, 0).rotated((float)between(0, FULL_TURN));
	return middle + direction * (float)between(0, radius);
}
Vector3 somewhere_near(const Vector3 &middle, double radius) {
	const float x = (float)between(-1, 1), z = (float)between(-1, 1);
	return middle + Vector3(x, 0, z).normalized() * (float)between(0, radius);
}
