// What Keep Apart does while a machine runs.
//
// Everybody looks only at those near to him. So the first one who asks about a crowd in a physics frame lays a grid over
// the floor and sorts the members by its columns and rows, and all others of that frame use it. Whatever lies in a
// square of the grid then stands together in a few stretches of the list, one for each column, and empty squares cost
// nothing, however many there are. The pushes are added up in this order, so that a seeded game repeats.
#include "common/name_map.h"
#include "kinds/action_shapes.h"
#include "kinds/ai/keep_apart.h"
#include "world/bodies.h"
#include "world/in_the_game.h"
#include "world/physics_queries.h"
#include "world/velocity.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/kinematic_collision2d.hpp>
#include <godot_cpp/classes/kinematic_collision3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>

#include <algorithm>
#include <tuple>
#include <vector>

namespace {

/// On the floor: x and z in 3D. Not finite for what has no place.
Vector2 place_on_floor(const Node *node) {
	if (const Node3D *deep = Object::cast_to<Node3D>(node)) {
		const Vector3 place = deep->get_global_position();
		return Vector2(place.x, place.z);
	}
	const Node2D *flat = Object::cast_to<Node2D>(node);
	return flat ? flat->get_global_position() : Vector2(INFINITY, INFINITY);
}

class CrowdGrid {
	struct Member {
		int64_t column;
		int64_t row;
		uint64_t id;
		Vector2 place;
	};

	int64_t frame = -1;
	uint64_t tree_id = 0;
	int64_t group_size = 0;
	double cell = 1.0;
	std::vector<Member> members;

	static constexpr double FURTHEST = 1e15;

	int64_t cell_of(float place) const { return (int64_t)std::clamp(std::floor(place / cell), -FURTHEST, FURTHEST); }
	/// The first member from this cell on.
	auto from(int64_t column, int64_t row) const {
		return std::lower_bound(
				members.begin(), members.end(), std::tuple(column, row), [](const Member &member, const auto &wanted) {
					return std::tuple(member.column, member.row) < wanted;
				});
	}

public:
	/// As the crowd stands now, if that isn't known yet.
	void refresh(SceneTree *tree, const StringName &group, double personal_space) {
		const int64_t now = (int64_t)Engine::get_singleton()->get_physics_frames();
		const int64_t size = tree->get_node_count_in_group(group);
		if (frame == now && tree_id == tree->get_instance_id() && group_size == size) {
			return;
		}
		frame = now;
		tree_id = tree->get_instance_id();
		group_size = size;
		cell = std::clamp(personal_space, 0.001, FURTHEST);
		members.clear();
		const Array nodes = tree->get_nodes_in_group(group);
		for (int64_t i = 0; i < nodes.size(); i++) {
			Node *node = live_node(nodes[i]);
			if (const Vector2 place = place_on_floor(node); place.is_finite() && !is_switched_off(node)) {
				members.push_back({cell_of(place.x), cell_of(place.y), node->get_instance_id(), place});
			}
		}
		std::stable_sort(members.begin(), members.end(), [](const Member &a, const Member &b) {
			return std::tuple(a.column, a.row) < std::tuple(b.column, b.row);
		});
	}

	/// Calls f with the place of each member in the cells around this one, out to the personal space.
	template <typename F>
	void each_near(const Vector2 &place, double personal_space, uint64_t but_for, F &&f) const {
		const int64_t reach = (int64_t)std::clamp(std::ceil(personal_space / cell), 1.0, FURTHEST);
		const int64_t column = cell_of(place.x), row = cell_of(place.y);
		auto member = from(column - reach, row - reach);
		while (member != members.end() && member->column <= column + reach) {
			if (member->row > row + reach) {
				member = from(member->column + 1, row - reach);
			} else if (member->row < row - reach) {
				member = from(member->column, row - reach);
			} else {
				if (member->id != but_for) {
					f(member->place);
				}
				++member;
			}
		}
	}
};

CrowdGrid &grid_of(const StringName &group) {
	static auto *const grids = new SCNameTable<CrowdGrid>;
	return (*grids)[group];
}

/// Those who come one behind the other would stay in a row, and be pushed to and fro in it.
Vector2 out_of_the_row(Node *body, const Vector2 &push) {
	constexpr float HAIR = 0.01f, ASIDE = 0.15f;
	const Vector3 velocity = to_vector3(velocity_of(body));
	const Vector2 way = is_2d_node(body) ? Vector2(velocity.x, velocity.y) : Vector2(velocity.x, velocity.z);
	const bool is_in_row = !way.is_zero_approx() && std::abs(way.normalized().cross(push.normalized())) < HAIR;
	return is_in_row ? push.rotated(body->get_index() % 2 == 0 ? ASIDE : -ASIDE) : push;
}

/// Who falls isn't pushed off his floor.
template <typename Body>
void nudge(auto *node, const auto &push, bool falls) {
	const auto place = node->get_global_position() + push;
	if (falls && floor_ends_toward(node, place, push.length())) {
		return;
	}
	if (Body *solid = Object::cast_to<Body>(node)) {
		solid->move_and_collide(push);
	} else {
		node->set_global_position(place);
	}
}
void nudge_body(Node *body, const Vector2 &push, bool falls) {
	if (Node2D *flat = Object::cast_to<Node2D>(body)) {
		nudge<PhysicsBody2D>(flat, push, falls);
	} else if (Node3D *deep = Object::cast_to<Node3D>(body)) {
		nudge<PhysicsBody3D>(deep, Vector3(push.x, 0, push.y), falls);
	}
}

struct KeepApart final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override { machine->finish(index); }

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		Node *body = steered_body(machine, action);
		const StringName group = SC_SETTING(action, crowd_group);
		const double space = SC_SETTING(action, personal_space);
		const bool has_place = Object::cast_to<Node2D>(body) || Object::cast_to<Node3D>(body);
		if (!has_place || group.is_empty() || !(space > 0) || !machine->is_inside_tree()) {
			return;
		}
		const bool falls = falls_allowed(machine, action, body);
		const bool is_side_on = falls && Object::cast_to<Node2D>(body);
		const float strength = (float)((double)SC_SETTING(action, push) * delta);

		CrowdGrid &grid = grid_of(group);
		grid.refresh(machine->get_tree(), group, space);
		const Vector2 here = place_on_floor(body);
		Vector2 push;
		if (here.is_finite()) {
			grid.each_near(here, space, body->get_instance_id(), [&](const Vector2 &other) {
				const Vector2 away = here - other;
				const float squared = away.length_squared();
				if (squared > space * space || squared <= 0) {
					return;
				}
				const double distance = std::sqrt((double)squared);
				const Vector2 way = away / (float)distance;
				push += (is_side_on ? Vector2(SIGN(way.x), 0) : way) * strength * (float)(1 - distance / space);
			});
		}
		if (!push.is_zero_approx()) {
			nudge_body(body, is_side_on ? push : out_of_the_row(body, push), falls);
		}
		machine->move_character(body, falls, 0.0, delta);
	}
};

} // namespace

SC_NATIVES(keep_apart) { register_native_action<KeepApart>("keep_apart"); }
