// What the actions that work on a character body have in common: finding it, its speed, the wall that it touches and
// what lies behind that wall's edge. Written once for CharacterBody2D and CharacterBody3D; who moves the body is the
// machine's part (move_character).
//
//     with_character(machine, SC_SETTING(action, body_path),
//             [&](auto *body) { body->set_velocity(with_rise(body->get_velocity(), body->get_up_direction(), speed)); },
//             [&](Node *other) { action->call(SC_NAME("_warn_swim"), machine, index, (int)NO_BODY, other); });
#pragma once

#include "common/twins.h"
#include "sc_machine_base.h"
#include "world/physics_queries.h"

#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/kinematic_collision2d.hpp>
#include <godot_cpp/classes/kinematic_collision3d.hpp>
#include <godot_cpp/core/object.hpp>

#include <algorithm>
#include <cmath>
#include <type_traits>

using namespace godot;

/// Calls act with the character body at the path, as the one or the other twin. Without one it answers false, and warn is
/// told what stands there: null for nothing, and for a node outside of the tree, which has no place.
template <typename F, typename W>
bool with_character(SCMachineBase *machine, const NodePath &path, F &&act, W &&warn) {
	Node *node = node_for_path(machine, path);
	Node *placed = node && node->is_inside_tree() ? node : nullptr;
	if (with_twin<CharacterBody2D, CharacterBody3D>(placed, act)) {
		return true;
	}
	warn(placed);
	return false;
}

/// Vector2 or Vector3, as the body has it.
template <typename Body>
using SCVectorOf = decltype(std::declval<Body>().get_velocity());
template <typename Body>
using SCCollisionOf =
		std::conditional_t<std::is_same_v<SCVectorOf<Body>, Vector2>, KinematicCollision2D, KinematicCollision3D>;

// ---- Touches ----

/// In 2D, each collision of a slide is one touch. In 3D it holds up to six, such as four with the floor and one with an
/// enemy, and its own questions are about the first:
///
///     for_each_touch(collision, [&](const auto &hit, auto... which) { use(hit.get_normal(which...)); });
template <typename F>
void for_each_touch(const KinematicCollision2D &collision, F &&act) {
	act(collision);
}
template <typename F>
void for_each_touch(const KinematicCollision3D &collision, F &&act) {
	for (int touch = 0; touch < collision.get_collision_count(); touch++) {
		act(collision, touch);
	}
}

// ---- Speed ----

/// The same speed across the up direction, and this one along it.
template <typename V>
V with_rise(const V &speed, const V &up, double rise) {
	return speed - up * speed.dot(up) + up * (float)rise;
}

/// What the last slide left of a speed: without its parts into the surfaces that the body touched.
template <typename Body, typename V>
V past_walls(Body *body, V speed) {
	for (int i = 0; speed != V() && i < body->get_slide_collision_count(); i++) {
		for_each_touch(*body->get_slide_collision(i).ptr(), [&](const auto &hit, auto... which) {
			const V normal = hit.get_normal(which...);
			speed -= normal * std::min(speed.dot(normal), 0.0f);
		});
	}
	return speed;
}

// ---- Walls and their edges ----

/// The way straight into a wall with this normal, across the up direction. Zero when that is no wall at all.
template <typename V>
V way_into(const V &normal, const V &up) {
	return (up * normal.dot(up) - normal).normalized();
}
/// The way into the wall that the body touched last.
template <typename Body>
SCVectorOf<Body> way_into_wall(const Body *body) {
	return way_into(body->get_wall_normal(), body->get_up_direction());
}

/// Whether the body can stand on a surface with this normal.
template <typename Body>
bool is_floor_for(const Body *body, const SCVectorOf<Body> &normal) {
	constexpr float HAIR = 0.01f;
	return normal.dot(body->get_up_direction()) >= std::cos(body->get_floor_max_angle() + HAIR);
}

/// Goes through the walls among what a body touched, until one is accepted.
template <typename Body, typename Collision, typename F>
bool any_wall_in(const Body *body, const Collision &collision, F &&accept) {
	using V = SCVectorOf<Body>;
	bool is_accepted = false;
	for_each_touch(collision, [&](const auto &hit, auto... which) {
		const V normal = hit.get_normal(which...), into = way_into(normal, body->get_up_direction());
		const bool is_wall = into != V() && !is_floor_for(body, normal) && !is_floor_for(body, -normal);
		is_accepted = is_accepted || (is_wall && accept(into, (V)hit.get_position(which...)));
	});
	return is_accepted;
}
/// The same for all that the last slide touched: in a corner, the engine's own question tells only one of the walls.
template <typename Body, typename F>
bool any_touched_wall(Body *body, F &&accept) {
	bool is_accepted = false;
	for (int i = 0; !is_accepted && body->is_on_wall() && i < body->get_slide_collision_count(); i++) {
		is_accepted = any_wall_in(body, *body->get_slide_collision(i).ptr(), accept);
	}
	return is_accepted;
}

/// Whether the body could move that far from the place without touching anything. Always, while it is in no space.
template <typename Body, typename V>
bool is_way_free(Body *body, const V &from, const V &way) {
	if (!is_in_a_space(body)) {
		return true;
	}
	auto there = body->get_global_transform();
	there.set_origin(from);
	return !body->test_move(there, way);
}

/// Looks over an edge, from this high above the body: forward, and down again by as much. Answers false when something is
/// in the way there or there is nothing to stand on; else r_landing is where the body would stand, and r_ground on what.
template <typename Body, typename V>
bool find_landing(Body *body, double height, const V &forward, V &r_landing, Object *&r_ground) {
	constexpr double HAIR = 0.01;
	using Collision = std::conditional_t<std::is_same_v<V, Vector2>, KinematicCollision2D, KinematicCollision3D>;
	const V up = body->get_up_direction();
	const V above = body->get_global_position() + up * (float)height;
	if (!is_in_a_space(body) || !is_way_free(body, above, forward)) {
		return false;
	}
	auto there = body->get_global_transform();
	there.set_origin(above + forward);
	Ref<Collision> ground;
	ground.instantiate();
	if (!body->test_move(there, up * (float)-(height + HAIR), ground)) {
		return false;
	}
	r_landing = above + forward - up * ground->get_travel().length();
	r_ground = ground->get_collider();
	return true;
}
