// What Raycast and Raycast All do while a machine runs.
#include "kinds/physics/looking.h"
#include "kinds/physics/looks.h"
#include "world/velocity.h"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/area3d.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <array>
#include <cmath>
#include <type_traits>

namespace {

Vector2 line_from(const Node2D *node, Object *action) {
	const double spread = SC_SETTING(action, spread);
	const double off = Math::deg_to_rad(UtilityFunctions::randf_range(-spread, spread));
	const Vector2 way = only_direction(to_vector2(SC_SETTING(action, direction))).rotated((float)off);
	return ((bool)SC_SETTING(action, local_space) ? way_from(node, way) : way) * (float)SC_SETTING(action, distance);
}

/// Somewhere in the cone around the way, every part of it equally likely.
Vector3 aimed_off(const Vector3 &way, double most_degrees) {
	constexpr float NEARLY_UPRIGHT = 0.99f;
	const Vector3 across = std::abs(way.y) < NEARLY_UPRIGHT ? Vector3(0, 1, 0) : Vector3(1, 0, 0);
	const double tilt = Math::deg_to_rad(most_degrees) * std::sqrt(UtilityFunctions::randf());
	const double turn = UtilityFunctions::randf() * FULL_TURN;
	return way.rotated(way.cross(across).normalized(), (float)tilt).rotated(way, (float)turn).normalized();
}

Vector3 line_from(const Node3D *node, Object *action) {
	const double spread = SC_SETTING(action, spread);
	const Vector3 told = to_vector3(SC_SETTING(action, direction));
	const Vector3 way = only_direction((bool)SC_SETTING(action, local_space) ? way_from(node, told) : told);
	const bool is_exact = spread <= 0 || way.is_zero_approx();
	return (is_exact ? way : aimed_off(way, spread)) * (float)SC_SETTING(action, distance);
}

constexpr int LAYERS = 32;
using LayerNames = std::array<String, LAYERS>;

/// The project settings that hold the layers' names, in a world of "2d" or "3d".
const LayerNames *layer_name_settings(const char *world) {
	LayerNames *settings = new LayerNames();
	for (int i = 0; i < LAYERS; i++) {
		(*settings)[i] = vformat("layer_names/%s_physics/layer_%d", world, i + 1);
	}
	return settings;
}

/// The one of these layers that the project calls Pickups; none when that is another. Without the name it is layer 4.
template <typename D>
uint32_t pickups_among(uint32_t layers) {
	static const LayerNames &settings = *layer_name_settings(std::is_same_v<D, SCFlat> ? "2d" : "3d");
	constexpr uint32_t UNNAMED = 1u << 3;
	for (int i = 0; i < LAYERS; i++) {
		const uint32_t layer = 1u << i;
		// Above the last layer that is asked about, a name only matters in that layer 4 no longer stands in for it.
		if (layer > layers && !(layers & UNNAMED)) {
			return 0;
		}
		const String name = ProjectSettings::get_singleton()->get_setting(settings[i], String());
		if (name.strip_edges().nocasecmp_to("Pickups") == 0) {
			return layers & layer;
		}
	}
	return layers & UNNAMED;
}

/// A line from a node, asked again and again for the next thing on it.
template <typename N>
class Line {
	using D = SCWorldOf<N>;
	using V = typename D::Vector;

	typename D::Space *const space;
	V start;
	/// Areas on these layers are found. All others are triggers, which nobody sees.
	uint32_t area_layers = 0;
	int areas_to_look_through;
	TypedArray<RID> left_out;
	Ref<typename D::RayQuery> query;

	bool is_looked_through(const Dictionary &hit) const {
		bool is_trigger = false;
		with_twin<Area2D, Area3D>(live_object(hit.get(SC_NAME("collider"), Variant())),
				[&](const auto *area) { is_trigger = !(area->get_collision_layer() & area_layers); });
		return is_trigger;
	}

public:
	/// toward: null to look along the direction.
	Line(N *from, const Node *toward, Object *action, int p_areas_to_look_through) :
			space(space_around(from)), areas_to_look_through(p_areas_to_look_through) {
		if (!space) {
			return;
		}
		constexpr uint32_t HIT_AND_HURT_BOXES = 1u << 31;
		const uint32_t layers = (uint32_t)(int64_t)SC_SETTING(action, layers);
		area_layers = pickups_among<D>(layers) | (layers & HIT_AND_HURT_BOXES);
		start = from->get_global_position();
		left_out = itself_and_bearers(from);
		const V end = toward ? vector_in<D>(node_position(toward)) : start + line_from(from, action);
		query = D::RayQuery::create(start, end, layers, left_out);
		query->set_collide_with_areas(area_layers != 0);
	}

	/// Empty when nothing more is on the line.
	Dictionary next() {
		Dictionary hit;
		while (space) {
			hit = as_new(space->intersect_ray(query));
			if (areas_to_look_through == 0 || !is_looked_through(hit)) {
				break;
			}
			areas_to_look_through--;
			leave_out(hit);
		}
		return hit;
	}
	void leave_out(const Dictionary &hit) {
		left_out.push_back(hit[SC_NAME("rid")]);
		query->set_exclude(left_out);
	}
	double distance_to(const Dictionary &hit) const { return start.distance_to((V)hit[SC_NAME("position")]); }
};

/// The line has come to the node, or to something that belongs to it.
bool reaches(const Node *toward, const Dictionary &hit) {
	Node *collider = live_node(hit.get(SC_NAME("collider"), Variant()));
	return toward && collider && is_at_or_under(collider, toward);
}

struct Raycast final : SCLookingAction {
	template <typename N>
	static void look(SCMachineBase *machine, Object *action, int index, N *from) {
		constexpr int MOST_AREAS = 32;
		const NodePath toward_path = SC_SETTING(action, toward_path);
		const Node *toward = picked_node(machine, StringName(), toward_path);
		Line<N> line(from, toward, action, MOST_AREAS);
		const bool has_end = toward || toward_path.is_empty();
		Dictionary hit = has_end ? line.next() : Dictionary();
		if (reaches(toward, hit)) {
			hit = as_new(Dictionary());
		}

		const StringName event = event_after(machine, action, index, !hit.is_empty());
		const StringName node_in = SC_SETTING(action, store_node_in);
		if (hit.is_empty()) {
			tell_of_no_finding(machine, event, node_in);
			return;
		}
		tell_of_findings(machine, event,
				{{node_in, hit[SC_NAME("collider")]}, {SC_SETTING(action, store_point_in), hit[SC_NAME("position")]},
						{SC_SETTING(action, store_distance_in), line.distance_to(hit)},
						{SC_SETTING(action, store_normal_in), hit[SC_NAME("normal")]}});
	}

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		look_from_picked(
				machine, action, [&](auto *from) { look(machine, action, index, from); },
				[&](Node *from) {
					const int which = from ? SCRaycastAction::NO_PLACE : SCRaycastAction::NO_NODE;
					warn_action_once(machine, action, index, SC_NAME("_warn_raycast"), which, from);
				});
	}
};

struct RaycastAll final : SCLookingAction {
	using Kind = SCRaycastAllAction;

	static void warn(SCMachineBase *machine, Object *action, int index, int which, Node *from) {
		warn_action_once(machine, action, index, SC_NAME("_warn_raycast_all"), which, from);
	}

	template <typename N>
	static void look(SCMachineBase *machine, Object *action, int index, N *from) {
		constexpr int MOST_AREAS = 64;
		const NodePath toward_path = SC_SETTING(action, toward_path);
		const Node *toward = picked_node(machine, StringName(), toward_path);
		if (!toward && !toward_path.is_empty()) {
			warn(machine, action, index, Kind::NOTHING_TOWARD, from);
			return;
		}
		const int64_t most = SC_SETTING(action, max_results);
		if (most <= 0) {
			warn(machine, action, index, Kind::NO_RESULTS, from);
			return;
		}

		Array nodes, points, distances, normals;
		Line<N> line(from, toward, action, MOST_AREAS);
		while (nodes.size() < most) {
			const Dictionary hit = line.next();
			if (hit.is_empty() || reaches(toward, hit)) {
				break;
			}
			nodes.push_back(hit[SC_NAME("collider")]);
			points.push_back(hit[SC_NAME("position")]);
			distances.push_back(line.distance_to(hit));
			normals.push_back(hit[SC_NAME("normal")]);
			line.leave_out(hit);
		}
		tell_of_findings(machine, event_after(machine, action, index, !nodes.is_empty()),
				{{SC_SETTING(action, store_nodes_in), nodes}, {SC_SETTING(action, store_points_in), points},
						{SC_SETTING(action, store_distances_in), distances},
						{SC_SETTING(action, store_normals_in), normals}});
	}

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		look_from_picked(
				machine, action, [&](auto *from) { look(machine, action, index, from); },
				[&](Node *from) { warn(machine, action, index, from ? Kind::NO_PLACE : Kind::NO_NODE, from); });
	}
};

} // namespace

SC_NATIVES(raycast) {
	register_native_action<Raycast>("raycast");
	register_native_action<RaycastAll>("raycast_all");
}
