// What Bullet Pattern does while a machine runs: it works out when and which way each bullet flies. The add-on's script for
// bullets does the rest.
//
// A bullet's own code may run as it joins the game, so a volley is worked out before the first one is fired.
#include "common/addon_script.h"
#include "common/ids.h"
#include "kinds/action_shapes.h"
#include "kinds/node/bullet_pattern.h"
#include "kinds/node/every_so_often.h"
#include "world/body_notes.h"
#include "world/collision_shapes.h"
#include "world/dungeon_floor.h"
#include "world/facing.h"
#include "world/new_nodes.h"

#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/core/math.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <cmath>
#include <vector>

namespace {

using Aim = SCBulletPatternAction::Aim;

SCAddonScript bullets_script("tallowmere_bullets.gd");

bool is_placed(const Node *node) {
	return node && node->is_inside_tree() && (Object::cast_to<Node2D>(node) || Object::cast_to<Node3D>(node));
}

// ---- Aiming ----

/// As the camera of a top-down game sees it.
Vector2 flat_position(const Node *node) {
	const Node3D *deep = Object::cast_to<Node3D>(node);
	return deep ? Vector2(deep->get_global_position().x, deep->get_global_position().z)
				: to_vector2(node_position(node));
}

double facing_angle(const Node *from) {
	if (const Node3D *deep = Object::cast_to<Node3D>(from)) {
		const Vector3 back = deep->get_global_basis().get_column(2);
		return std::atan2(-back.z, -back.x);
	}
	const Node2D *flat = Object::cast_to<Node2D>(from);
	const Vector2 look = flat ? look_of_picture(flat) : Vector2();
	return look == Vector2() ? marked_facing_angle_2d(flat) : look.angle();
}

/// Where it points, unless there is nothing to tell by.
double angle_along(const Vector2 &way, double shortest_squared, const Node *from) {
	return way.length_squared() > shortest_squared ? std::atan2(way.y, way.x) : facing_angle(from);
}

/// Where shots leave: many a body has its origin at its feet, and from there they would end in the floor. One that is seen
/// from above has no height.
Variant muzzle_of(Node *from) {
	if (CollisionObject3D *deep = Object::cast_to<CollisionObject3D>(from)) {
		Vector3 place = deep->get_global_position();
		if (AABB box; box_of_shapes(deep, box)) {
			place.y = box.get_center().y;
		}
		return place;
	}
	CollisionObject2D *flat = Object::cast_to<CollisionObject2D>(from);
	if (Rect2 box; flat && is_seen_from_the_side(flat) && box_of_shapes(flat, box)) {
		return Vector2(flat->get_global_position().x, box.get_center().y);
	}
	return node_position(from);
}

// ---- The pattern ----

struct Pattern {
	int count;
	int gap;
	double spread;
	double wobble;

	/// The angle of each bullet from the middle, in radians.
	std::vector<double> angles() const {
		const int first_left_out = gap > 0 ? (int)UtilityFunctions::randi_range(0, count - gap) : count;
		std::vector<double> all;
		for (int i = 0; i < count; i++) {
			if (i < first_left_out || i >= first_left_out + gap) {
				const double shake = wobble > 0 ? UtilityFunctions::randf_range(-wobble, wobble) : 0;
				all.push_back(angle_of(i) + Math::deg_to_rad(shake));
			}
		}
		return all;
	}

private:
	double angle_of(int i) const {
		if (count == 1 || spread == 0) {
			return 0;
		}
		// The last bullet of a ring would lie on the first.
		if (std::abs(spread) >= 360) {
			return i * FULL_TURN / count;
		}
		return Math::deg_to_rad(spread) * ((double)i / (count - 1) - 0.5);
	}
};

// ---- The action ----

struct BulletPattern final : SCEverySoOften {
	void act(SCMachineBase *machine, Object *action, int index) override {
		if (!machine->is_inside_tree()) {
			return;
		}
		const auto warn = [&](int which, Node *node = nullptr, bool is_2d = false, int gap_now = 0) {
			action->call(SC_NAME("_warn_bullets"), machine, index, which, node, is_2d, gap_now);
		};
		const Ref<PackedScene> scene = SC_SETTING(action, scene);
		if (scene.is_null()) {
			return warn(SCBulletPatternAction::NO_SCENE);
		}
		const int64_t wanted = SC_SETTING(action, count);
		if (wanted < 1) {
			return warn(SCBulletPatternAction::NO_BULLETS);
		}
		if (wanted > SCBulletPatternAction::MOST_AT_ONCE) {
			warn(SCBulletPatternAction::TOO_MANY_BULLETS);
		}
		const int count = (int)std::min<int64_t>(wanted, SCBulletPatternAction::MOST_AT_ONCE);
		Node *from = node_for_path(machine, SC_SETTING(action, from_path));
		if (!is_placed(from)) {
			return warn(SCBulletPatternAction::NO_FROM, from && from->is_inside_tree() ? from : nullptr);
		}
		if (!bullets_script.get()) {
			return SCBulletPatternAction::warn_no_script(machine, index);
		}
		const Dictionary orders = orders_of(machine, action, from);
		if (StringName(orders["group"]).is_empty()) {
			warn(SCBulletPatternAction::NOTHING_TO_HIT);
		}

		Dictionary memory = machine->slot(index);
		const double turned = memory.get(SC_NAME("turned"), 0.0);
		const double middle = aim_angle(machine, action, from, warn) + Math::deg_to_rad(turned);
		memory[SC_NAME("turned")] = turned + (double)SC_SETTING(action, turn_each_shot);
		int gap = (int)(int64_t)SC_SETTING(action, gap);
		if (gap >= count) {
			gap = count - 1;
			warn(SCBulletPatternAction::ALL_GAP, nullptr, false, gap);
		}
		const Pattern pattern = {count, gap, SC_SETTING(action, spread), SC_SETTING(action, wobble)};
		const double start_out = SC_SETTING(action, start_out);
		const Variant sound = SC_SETTING(action, sound);
		const StringName bus = SC_SETTING(action, sound_bus);

		const uint64_t shot_from = from->get_instance_id();
		const bool is_2d = Object::cast_to<Node2D>(from) != nullptr;
		const Variant middle_place = muzzle_of(from);
		const SCFloorOfMaker floor(from);
		SceneTree *tree = machine->get_tree();
		const Node *scene_played = scene_around(from);
		const uint64_t parent = (scene_played ? scene_played : from->get_parent())->get_instance_id();
		for (const double each : pattern.angles()) {
			const double angle = middle + each;
			const Vector2 out = Vector2((float)std::cos(angle), (float)std::sin(angle)) * (float)start_out;
			const Variant place = is_2d ? Variant((Vector2)middle_place + out)
										: Variant((Vector3)middle_place + Vector3(out.x, 0, out.y));
			Node *home = node_of(parent);
			if (!home || !home->is_inside_tree()) {
				return;
			}
			Node *bullet = live_node(bullets_script.call(SC_NAME("fire"), scene, home, place, angle, orders));
			if (!bullet) {
				return warn(SCBulletPatternAction::NO_PLACE_FOR_BULLET);
			}
			if (const bool flies_in_2d = Object::cast_to<Node2D>(bullet); flies_in_2d != is_2d) {
				warn(SCBulletPatternAction::BULLET_OF_THE_OTHER_WORLD, node_of(shot_from), flies_in_2d);
				bullets_script.call(SC_NAME("remove"), bullet);
				return;
			}
			floor.take(bullet);
		}
		if (live_object(sound)) {
			bullets_script.call(SC_NAME("play_shot_sound"), tree, sound, bus);
		}
	}

private:
	/// The way that the middle of the pattern points.
	template <typename F>
	static double aim_angle(SCMachineBase *machine, Object *action, const Node *from, F &&warn) {
		switch ((Aim)(int64_t)SC_SETTING(action, aim)) {
			case SCBulletPatternAction::AN_ANGLE: return Math::deg_to_rad((double)SC_SETTING(action, angle));
			case SCBulletPatternAction::ALONG_A_DIRECTION:
				return angle_along(SC_SETTING(action, direction), 0.0001, from);
			case SCBulletPatternAction::AT_A_NODE: {
				const NodePath path = SC_SETTING(action, target_path);
				const Node *target = path.is_empty() ? nullptr : node_for_path(machine, path);
				if (is_placed(target)) {
					return angle_along(flat_position(target) - flat_position(from), 0.000001, from);
				}
				warn(SCBulletPatternAction::NO_TARGET);
				return facing_angle(from);
			}
			default: return facing_angle(from);
		}
	}

	/// What every bullet of the volley is told.
	static Dictionary orders_of(SCMachineBase *machine, Object *action, Node *from) {
		Dictionary orders;
		orders["speed"] = SC_SETTING(action, speed);
		orders["seconds"] = SC_SETTING(action, lifetime);
		orders["group"] = StringName(SC_SETTING(action, hits_group));
		orders["event"] = SC_SETTING(action, hit_event);
		orders["damage"] = SC_SETTING(action, damage);
		orders["pierce"] = SC_SETTING(action, pierce);
		orders["bounces"] = SC_SETTING(action, bounces);
		orders["homing"] = Math::deg_to_rad((double)SC_SETTING(action, homing));
		orders["shooter"] = machine_target(machine);
		orders["from"] = from;
		return orders;
	}
};

} // namespace

SC_NATIVES(bullet_pattern) { register_native_action<BulletPattern>("bullet_pattern"); }
