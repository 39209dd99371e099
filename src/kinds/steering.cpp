// How creatures get about; see the header.
#include "kinds/steering.h"

#include "common/by_object.h"
#include "common/twins.h"
#include "kinds/action_shapes.h"
#include "sc_action.h"
#include "sc_fast_lane.h"
#include "world/agents.h"
#include "world/bodies.h"
#include "world/body_notes.h"
#include "world/characters.h"
#include "world/collision_shapes.h"
#include "world/facing.h"
#include "world/given.h"
#include "world/physics_queries.h"
#include "world/senses.h"
#include "world/velocity.h"
#include "world/ways.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/kinematic_collision2d.hpp>
#include <godot_cpp/classes/kinematic_collision3d.hpp>
#include <godot_cpp/classes/navigation_agent2d.hpp>
#include <godot_cpp/classes/navigation_agent3d.hpp>
#include <godot_cpp/classes/navigation_server3d.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <utility>

// ---- Who ----

Node *steered_body(SCMachineBase *machine, Object *action) {
	Node *body = node_for_path(machine, SC_SETTING(action, body_path));
	return body && body->is_inside_tree() ? body : nullptr;
}

namespace {

/// Why there can't be anybody to deal with.
enum DealingProblem { NO_SENSES = SHARED_PROBLEMS, NOT_A_NODE, NO_VARIABLE };

void warn_dealing(SCMachineBase *machine, Object *action, int index, Node *body, DealingProblem problem) {
	if (is_new_problem(machine, index, problem)) {
		action->call(SC_NAME("_warn_dealing"), machine, index, body);
	}
}

} // namespace

/// Once for each Perception: who looks for another group later is told by what has it look.
static void warn_of_nobody(SCMachineBase *machine, Object *action, const Node *senses) {
	static auto &looked_at = *new SCByObject<bool>;
	if (!std::exchange(looked_at.of(senses->get_instance_id()), true)) {
		warn_of_empty_group(machine, title_of(action), senses->get(SC_NAME("watch_group")));
	}
}

Node *find_target(SCMachineBase *machine, Object *action, int index, Node *body) {
	const StringName variable = SC_SETTING(action, target_variable);
	Variant found;
	if (!variable.is_empty()) {
		found = machine->get_value(variable);
		if (found.get_type() == Variant::NIL && !machine->has_value(variable)) {
			warn_dealing(machine, action, index, body, NO_VARIABLE);
		} else if (found.get_type() != Variant::NIL && found.get_type() != Variant::OBJECT) {
			warn_dealing(machine, action, index, body, NOT_A_NODE);
		}
	} else if (const Node *senses = senses_of(body)) {
		found = senses->get(SC_NAME("target"));
		warn_of_nobody(machine, action, senses);
	} else if (body) {
		warn_dealing(machine, action, index, body, NO_SENSES);
	}
	Node *target = live_node(found);
	return target && target->is_inside_tree() ? target : nullptr;
}

// ---- What a way is made of ----

Vector2 way_to(const CanvasItem *body, const Variant &place, bool falls) {
	const Vector2 way = to_vector2(place) - to_vector2(node_position(body));
	return falls && Object::cast_to<CharacterBody2D>(body) ? Vector2(way.x, 0) : way;
}
Vector3 way_to(const Node3D *body, const Variant &place, bool falls) {
	const Vector3 way = to_vector3(place) - body->get_global_position();
	return Vector3(way.x, 0, way.z);
}
double ai_distance(const Node *body, const Variant &place, bool falls) {
	if (const CanvasItem *flat = Object::cast_to<CanvasItem>(body)) {
		return way_to(flat, place, falls).length();
	}
	const Node3D *deep = Object::cast_to<Node3D>(body);
	return deep ? way_to(deep, place).length() : 0;
}

double metre_for(const Node *node) { return is_2d_node(node) ? SCMachineAction::pixels_per_metre() : 1.0; }

void set_floor_speed(CharacterBody2D *body, const Vector2 &speed, bool falls) {
	body->set_velocity(falls ? Vector2(speed.x, body->get_velocity().y) : speed);
	// Also when somebody else takes the step, and lets it hang on a rope.
	if (falls) {
		note_seen_from_the_side(body);
	}
}
void set_floor_speed(CharacterBody3D *body, const Vector3 &speed, bool falls) {
	body->set_velocity(Vector3(speed.x, body->get_velocity().y, speed.z));
}

namespace {

/// How far above the mesh the middle of the agent's body goes: the mesh lies on the ground, and an agent measures its way
/// in space. A height that the designer set stays.
float lift_of(Node *agent, const RID &map, float now) {
	const Node3D *body = Object::cast_to<Node3D>(agent->get_parent());
	const bool is_ours = agent->has_meta(SC_NAME("tallowmere_height"));
	if (!body || !body->is_inside_tree() ||
			(!is_ours && !Math::is_zero_approx((double)agent->get(SC_NAME("path_height_offset"))))) {
		return 0;
	}
	if (!map.is_valid()) {
		return now;
	}
	const Vector3 place = body->get_global_position();
	const float lift = std::max(place.y - nearest_on_mesh(map, place).y, 0.0f);
	agent->set(SC_NAME("path_height_offset"), -lift);
	agent->set_meta(SC_NAME("tallowmere_height"), lift);
	return lift;
}

/// How far the place is from where the agent was sent last.
double moved_since(const Array &aim, const Variant &place) {
	return place.get_type() == Variant::VECTOR2 ? ((Vector2)place).distance_to(to_vector2(aim[1]))
												: to_vector3(place).distance_to(to_vector3(aim[1]));
}

} // namespace

void aim_agent(Node *agent, const Variant &place, bool anew) {
	const bool is_flat = place.get_type() == Variant::VECTOR2;
	const RID map = is_flat ? RID() : map_of(agent);
	const int64_t ground = map.is_valid() ? NavigationServer3D::get_singleton()->map_get_iteration_id(map) : 0;
	const StringName &key = SC_NAME("tallowmere_aim");
	const int64_t frame = (int64_t)Engine::get_singleton()->get_physics_frames();
	const int64_t id = (int64_t)agent->get_instance_id();
	// The frame, the place, whose record it is (a copy of an agent has the first one's, but was sent nowhere), and which
	// ground it was sent over: in a level's first frames there is none yet.
	Array aim = agent->has_meta(key) ? Array(agent->get_meta(key)) : Array();
	if (aim.size() != 4 || (int64_t)aim[2] != id) {
		aim = Array::make(0, Variant(), id, ground);
		agent->set_meta(key, aim);
		anew = true;
	}
	anew = anew || (int64_t)aim[3] != ground;
	const bool is_fresh = frame - (int64_t)aim[0] < 2;
	aim[0] = frame;
	const double near_enough = std::max((double)agent->get(SC_NAME("path_desired_distance")) * 0.25, 0.001);
	if (!anew && is_fresh && moved_since(aim, place) <= near_enough) {
		return;
	}
	aim[1] = place;
	aim[3] = ground;
	if (is_flat) {
		agent->set(SC_NAME("target_position"), place);
		return;
	}
	const RID built_map = ground ? map : RID();
	const float lift = lift_of(agent, built_map, (float)agent->get_meta(SC_NAME("tallowmere_height"), 0.0));
	agent->set(SC_NAME("target_position"), ground_below(built_map, to_vector3(place)) + Vector3(0, lift, 0));
}

/// How far the body would go in this tick on a way without an end.
static double length_of(const SCStride &stride) { return stride.speed * stride.delta; }

namespace {

double distance_in_space(const Variant &from, const Variant &to) {
	return from.get_type() == Variant::VECTOR2 ? to_vector2(from).distance_to(to_vector2(to))
											   : to_vector3(from).distance_to(to_vector3(to));
}

Variant corner_of(Node *agent) {
	Variant corner;
	const auto ask = [&](auto *known) { corner = known->get_next_path_position(); };
	return with_twin<NavigationAgent2D, NavigationAgent3D>(agent, ask)
			? corner
			: ask_agent(agent, SC_NAME("get_next_path_position"));
}

// ---- Walls in the way ----

/// A mesh of tiles reaches up to the walls, and who goes into one nearly straight doesn't slide along it: he stands. But not
/// who hasn't been moved just now: a scene that comes back gives everybody their velocity first.
template <typename Character>
bool stands(const Character *body, const SCStride &stride) {
	constexpr double SHARE = 0.3;
	constexpr int64_t JUST_NOW = 4;
	const int64_t frame = (int64_t)Engine::get_singleton()->get_physics_frames();
	return frame - last_driven_frame(body) <= JUST_NOW && body->get_real_velocity().length() < SHARE * stride.speed;
}

/// The normal of the wall that a character leans on; zero without one. At a corner he leans on two, and what counts is the one
/// that is in his way. Seen from the side, a wall leaves no way along it.
Vector2 wall_beside(CharacterBody2D *body, const Vector2 &way, bool falls) {
	Vector2 wall;
	for (int i = 0; !falls && i < body->get_slide_collision_count(); i++) {
		const Vector2 normal = body->get_slide_collision(i)->get_normal();
		wall = wall == Vector2() || way.dot(normal) <= way.dot(wall) ? normal : wall;
	}
	return wall;
}
Vector3 wall_beside(CharacterBody3D *body, const Vector3 &, bool) {
	const Vector3 normal = body->is_on_wall() ? body->get_wall_normal() : Vector3();
	return Vector3(normal.x, 0, normal.z).normalized();
}

/// At 32 pixels to the metre.
constexpr float half_a_metre(const Vector2 &) { return 16.0f; }
constexpr float half_a_metre(const Vector3 &) { return 0.5f; }

} // namespace

bool is_held_off(Node *body, double distance, const SCStride &stride) {
	bool held_off = false;
	with_twin<CharacterBody2D, CharacterBody3D>(body, [&](auto *character) {
		const auto none = decltype(character->get_velocity())();
		held_off = distance <= half_a_metre(none) && wall_beside(character, none, stride.falls) != none;
	});
	return held_off;
}

namespace {

/// Agents cut corners, and over a void, too. There, a body that falls keeps to the ground.
Variant corner_over_floor(Node *body, Node *agent, const Variant &corner, const SCStride &stride) {
	constexpr float HERE = 0.1f;
	const Node3D *deep = Object::cast_to<Node3D>(body);
	// Seen from the side, there is only one way to a corner.
	if (!stride.falls || !deep || !floor_ends_toward(body, corner, length_of(stride))) {
		return corner;
	}
	const RID map = built_map_of(agent);
	if (!map.is_valid()) {
		return corner;
	}
	// The mesh lies above the ground, and on a slope the nearest place on it behind the body. From right above the
	// body's feet, it is less far behind, and from there again.
	const Vector3 begin = ground_below(map, ground_below(map, deep->get_global_position()));
	const PackedVector3Array way = NavigationServer3D::get_singleton()->map_get_path(map, begin,
			agent->get(SC_NAME("target_position")), true, (uint32_t)(int64_t)agent->get(SC_NAME("navigation_layers")));
	for (const Vector3 &place : way) {
		if (way_to(deep, place).length() > HERE) {
			return place;
		}
	}
	return corner;
}

Vector2 along_wall(const Vector2 &wall) { return wall.orthogonal(); }
Vector3 along_wall(const Vector3 &wall) { return wall.cross(Vector3(0, 1, 0)); }

/// From there, the floor is in nobody's way.
Vector2 off_floor(const Vector2 &place) { return place; }
Vector3 off_floor(const Vector3 &place) { return place + Vector3(0, 0.1f, 0); }
Vector2 turned(const Vector2 &way, double angle) { return way.rotated((float)angle); }
Vector3 turned(const Vector3 &way, double angle) { return way.rotated(Vector3(0, 1, 0), (float)angle); }

/// To which side somebody goes along a wall, until when. To none once he would have had to turn back.
template <typename V>
struct WallSide {
	V side;
	uint64_t until = 0;
};

/// To the side on which the way leads on, and on to there past something narrow. Whom it leads straight through a wall, or who
/// would have to turn back, leans on that instead: before a shut door, he would run to and fro for ever.
template <typename Character, typename V>
V way_on(Character *body, const V &wall, const V &way, bool is_narrow) {
	static auto &sides = *new SCByObject<WallSide<V>>;
	const V along = along_wall(wall), side = way.dot(along) < 0 ? -along : along;
	if (!is_narrow && way.dot(side) < half_a_metre(way) / 4) {
		return direction_of(way);
	}
	const uint64_t now = Engine::get_singleton()->get_physics_frames();
	auto &[taken, until] = sides.of(body->get_instance_id());
	const float agrees = taken.dot(side);
	const bool is_another_wall = std::abs(agrees) < 0.5f;
	if (now > until || (taken == V() ? is_narrow : is_another_wall)) {
		taken = side;
	} else if (!is_narrow && agrees < 0) {
		taken = V();
	}
	until = now + (uint64_t)Engine::get_singleton()->get_physics_ticks_per_second();
	return taken == V() ? direction_of(way) : taken;
}

/// Along the wall, to the side on which the way is free: it leads past a corner of the wall that the body's own width
/// runs into.
template <typename Character, typename V>
V way_along(Character *body, const V &wall, const V &way) {
	const V along = along_wall(wall);
	const V here = off_floor(body->get_global_position());
	bool is_free = false;
	// In a narrow passage, there is another wall not far to the side.
	for (const float share : {0.25f, 0.5f, 1.0f, 1.5f}) {
		const V beside = along * (share * half_a_metre(way));
		// Further than back to where he is.
		const V ahead = direction_of(way) * (std::max(1.0f, 1.1f * share) * half_a_metre(way));
		is_free = is_way_free(body, here + beside, ahead);
		if (is_free != is_way_free(body, here - beside, ahead)) {
			return is_free ? along : -along;
		}
	}
	return way_on(body, wall, way, is_free);
}

// ---- Somebody in the way ----
//
// No mesh knows of him. Both keep to their right, so those who meet pass each other.

Vector2 to_the_right(const Vector2 &way) { return -way.orthogonal(); }
Vector3 to_the_right(const Vector3 &way) { return way.cross(Vector3(0, 1, 0)); }

/// The character that holds the body up; null for none, for one who stands where its way ends, and seen from the side, where
/// nobody gets past. Where two push into each other, the engine throws them back in every other tick, so they don't stand.
template <typename Character, typename V>
const Character *somebody_ahead(Character *body, const V &way, bool is_last, const SCStride &stride) {
	constexpr double HELD_UP = 0.3;
	const V ahead = direction_of(way);
	const Character *found = nullptr;
	const bool is_seen_from_side = stride.falls && std::is_same_v<V, Vector2>;
	if (is_seen_from_side || body->get_real_velocity().dot(ahead) > HELD_UP * stride.speed) {
		return found;
	}
	for (int i = 0; i < body->get_slide_collision_count(); i++) {
		for_each_touch(*body->get_slide_collision(i).ptr(), [&](const auto &hit, auto... which) {
			const Character *other = Object::cast_to<Character>(hit.get_collider(which...));
			if (other && hit.get_normal(which...).dot(ahead) < 0) {
				found = other;
			}
		});
	}
	const double clear = way.length() - half_a_metre(way);
	const bool is_there = is_last && found && way_to(body, found->get_global_position()).length() >= clear;
	return is_there ? nullptr : found;
}

/// On which side a body gets past somebody. It keeps to that for a while: before one who stands close to the goal, the way there
/// turns with each step, and it would go to and fro for ever.
struct SideTaken {
	uint64_t other = 0, until = 0;
	bool is_left = false;
};

/// To the right, or to the left when there is room for the body on that side alone.
template <typename Character, typename V>
V way_past(Character *body, const Character *other, const V &way) {
	static auto &sides = *new SCByObject<SideTaken>;
	const V ahead = direction_of(way), right = to_the_right(ahead);
	const uint64_t now = Engine::get_singleton()->get_physics_frames();
	SideTaken &side = sides.of(body->get_instance_id());
	if (side.other != other->get_instance_id() || now > side.until) {
		const float metre = 2 * half_a_metre(way);
		const V level_with_him = off_floor(body->get_global_position()) + way_to(body, other->get_global_position());
		const auto has_room = [&](const V &beside) {
			return is_way_free(body, level_with_him + beside * 1.25f * metre - ahead * metre / 2, ahead * metre);
		};
		const uint64_t a_second = (uint64_t)Engine::get_singleton()->get_physics_ticks_per_second();
		side = {other->get_instance_id(), now + a_second, !has_room(right) && has_room(-right)};
	}
	return side.is_left ? -right : right;
}

} // namespace

Variant corner_past_wall(Node *body, const Variant &corner, bool is_last, const SCStride &stride) {
	constexpr float GRAZES = 0.01f, HARDLY = 0.02f;
	Variant past = corner;
	with_twin<CharacterBody2D, CharacterBody3D>(body, [&](auto *character) {
		const auto here = character->get_global_position();
		const decltype(here) way = way_to(character, corner, stride.falls);
		if (const auto *other = somebody_ahead(character, way, is_last, stride)) {
			past = here + way_past(character, other, way) * (float)length_of(stride);
			return;
		}
		if (!stands(character, stride)) {
			return;
		}
		const auto wall = wall_beside(character, way, stride.falls);
		const auto ahead = direction_of(way);
		if (ahead.dot(wall) < -GRAZES) {
			past = here + way_along(character, wall, way) * (float)length_of(stride);
		} else if (wall != decltype(wall)() && ahead.dot(wall) < GRAZES) {
			// At a corner that he has passed by a hair, the engine holds him on it.
			past = here + (ahead + wall) * (float)length_of(stride);
		} else if (length_of(stride) > HARDLY * half_a_metre(way) &&
				character->get_velocity().dot(ahead) > 0.5 * stride.speed) {
			// With nothing in the way: GodotPhysics3D can hold who slides along a wall on the very spot, until he tries
			// somewhere else. But who keeps pace with somebody who comes to a stop only stops, too.
			past = here + turned(way, (double)Engine::get_singleton()->get_physics_frames());
		}
	});
	return past;
}

bool is_taken(Node *body, const Variant &corner, const SCStride &stride) {
	bool is_taken = false;
	with_twin<CharacterBody2D, CharacterBody3D>(body, [&](auto *character) {
		const auto way = way_to(character, corner, stride.falls);
		const auto *other = somebody_ahead(character, way, false, stride);
		// They touch, so that is how far apart their middles stay.
		is_taken = other && way_to(other, corner).length() < way_to(character, other->get_global_position()).length();
	});
	return is_taken;
}

namespace {

bool is_on_last_leg(Node *agent) {
	bool is_last = true;
	with_twin<NavigationAgent2D, NavigationAgent3D>(agent, [&](auto *known) {
		is_last = known->get_current_navigation_path_index() + 1 >= known->get_current_navigation_path().size();
	});
	return is_last;
}

/// The engine's way has a corner at every edge between two polygons of the mesh, and goes on to the next one when the
/// body is near enough in space. Who falls can't change his height, and has reached a corner right above or below him.
Variant corner_ahead(Node *body, Node *agent, const SCStride &stride) {
	constexpr double HAIR = 0.01;
	const StringName &near_enough = SC_NAME("path_desired_distance");
	const Variant here = node_position(body), corner = corner_of(agent);
	if (corner == here) {
		return corner;
	}
	const double distance = distance_in_space(here, corner);
	const bool is_over_it = stride.falls && ai_distance(body, corner, true) <= length_of(stride);
	const bool is_passed = is_over_it || is_held_off(body, distance, stride) ||
			(is_taken(body, corner, stride) && !is_on_last_leg(agent));
	if (!is_passed) {
		return corner;
	}
	const double own = agent->get(near_enough);
	agent->set(near_enough, std::max(own, distance + HAIR));
	const Variant next = corner_of(agent);
	agent->set(near_enough, own);
	return next;
}

} // namespace

Variant next_corner(Node *body, Node *agent, const SCStride &stride) {
	const Variant corner = corner_ahead(body, agent, stride);
	return corner == Variant(node_position(body))
			? corner
			: corner_past_wall(body, corner_over_floor(body, agent, corner, stride), is_on_last_leg(agent), stride);
}

// ---- One tick ----

SCStride stride_of(SCMachineBase *machine, Object *action, Node *body, double delta) {
	return {.speed = number_or_variable(machine, SC_SETTING(action, speed), SC_SETTING(action, speed_variable)),
			.falls = falls_allowed(machine, action, body),
			.turns = SC_SETTING(action, turn_to_face),
			.turn = std::clamp(finite_or_zero((double)SC_SETTING(action, turn_speed) * delta), 0.0, 1.0),
			.delta = delta};
}

bool keeps_pace(double too_far_by, SCStride &stride) {
	const bool is_a_step_off = too_far_by > 0 && too_far_by < stride.speed * stride.delta;
	if (is_a_step_off) {
		stride.speed = too_far_by / stride.delta;
	}
	return is_a_step_off;
}

void halt_body(SCMachineBase *machine, Node *body, const SCStride &stride) {
	with_twin<CharacterBody2D, CharacterBody3D>(body, [&](auto *character) {
		set_floor_speed(character, {}, stride.falls);
		machine->move_character(character, stride.falls, 0.0, stride.delta);
	});
}

void face_toward(Node *body, const Variant &direction, const SCStride &stride) {
	if (stride.turns) {
		turn_toward(body, direction, stride.turn, SCFront::X_AXIS);
	}
}

void look_toward(Node *body, const Variant &place, const SCStride &stride) {
	if (const Node2D *flat = Object::cast_to<Node2D>(body)) {
		const Vector2 way = way_to(flat, place, stride.falls);
		note_way(body, way);
		face_toward(body, way, stride);
	} else if (const Node3D *deep = Object::cast_to<Node3D>(body)) {
		face_toward(body, way_to(deep, place), stride);
	}
}

namespace {

template <typename Character, typename V>
void step_along(SCMachineBase *machine, Node *body, const V &way, double way_left, const SCStride &stride) {
	const V direction = direction_of(way);
	const double furthest = std::min<double>(way_left, way.length());
	const float speed = (float)finite_or_zero(std::min(stride.speed, furthest / std::max(stride.delta, 0.0001)));
	Character *character = Object::cast_to<Character>(body);
	if (!character) {
		const SCAsGiven given(body);
		note_sent_on(body, direction * speed, stride.delta);
		set_node_position(body, V(node_position(body)) + direction * (speed * (float)stride.delta));
		if constexpr (std::is_same_v<V, Vector2>) {
			note_way(body, direction);
		}
		face_toward(body, direction, stride);
		note_moved_by_position(body);
		return;
	}
	set_floor_speed(character, direction * speed, stride.falls);
	face_toward(body, direction, stride);
	machine->move_character(character, stride.falls, 0.0, stride.delta);
}

/// Where the body's agent leads it next on its way to a place. Nil once that has no way left, and without an agent.
template <typename Agent, typename V>
Variant led_to(Node *body, const V &place, const SCStride &stride) {
	Agent *agent = Object::cast_to<Agent>(navigation_agent_of(body));
	if (!agent) {
		return Variant();
	}
	// One that was sent nowhere has no way left, either.
	aim_agent(agent, place);
	if (agent->is_navigation_finished()) {
		return Variant();
	}
	const Variant corner = next_corner(body, agent, stride);
	// In a level without a mesh, an agent leads to where the body stands, and never gets there.
	return corner == Variant(node_position(body)) && !has_mesh(agent) ? Variant() : corner;
}

} // namespace

void step_toward(SCMachineBase *machine, Node *body, const Variant &corner, double way_left, const SCStride &stride) {
	if (const CanvasItem *flat = Object::cast_to<CanvasItem>(body)) {
		step_along<CharacterBody2D>(machine, body, way_to(flat, corner, stride.falls), way_left, stride);
	} else if (const Node3D *deep = Object::cast_to<Node3D>(body)) {
		step_along<CharacterBody3D>(machine, body, way_to(deep, corner), way_left, stride);
	}
}

bool leans_on(Node *body, const Node *thing) {
	bool leans = false;
	with_twin<CharacterBody2D, CharacterBody3D>(body, [&](auto *character) {
		for (int i = 0; thing && !leans && i < character->get_slide_collision_count(); i++) {
			const auto hit = character->get_slide_collision(i);
			const auto normal = hit->get_normal();
			// One of the two may have been put elsewhere since.
			leans = hit->get_collider() == thing &&
					character->test_move(character->get_global_transform(), -normal * half_a_metre(normal) / 5);
		}
	});
	return leans;
}

/// Asks about a body, somebody and the boxes around both. Not for who walks to a bell or onto a lift: he is there, below the
/// one and above the other.
template <typename F>
static bool ask_of_boxes(Node *body, Node *other, F &&ask) {
	const auto find = [&]<typename D, typename Box>(D twin, Box own, auto *here, auto *there) {
		Box its;
		return here && there && box_of_shapes(here, own) && box_of_shapes(there, its) &&
				ask(twin, here, own, there, its);
	};
	return find(SCFlat(), Rect2(), Object::cast_to<CollisionObject2D>(body), Object::cast_to<CharacterBody2D>(other)) ||
			find(SCDeep(), AABB(), Object::cast_to<CollisionObject3D>(body), Object::cast_to<CharacterBody3D>(other));
}

/// How far the feet of the higher one are above the other's head; less than nothing when they stand beside each other.
static float gap_over_head(const auto &one, const auto &other) {
	return std::max(other.position.y - one.get_end().y, one.position.y - other.get_end().y);
}

/// Whether a wall holds the body up within a fist's reach of somebody in plain sight, as the step does on which he stands.
static bool is_held_up_beside(Node *body, Node *other, double reach) {
	bool is_held_up = false;
	with_twin<CharacterBody2D, CharacterBody3D>(body, [&](auto *character) {
		is_held_up = other && character->is_on_wall() &&
				way_to(character, node_position(other)).dot(character->get_wall_normal()) < 0;
	});
	return is_held_up && ask_of_boxes(body, other, [&](auto, auto *here, const auto &own, auto *, const auto &its) {
		const double fist = 1.5 * half_a_metre(own.position);
		return gap_over_head(own, its) < 0 && own.grow((float)std::min(reach, fist)).intersects(its) &&
				is_line_clear(body, own.get_center(), its.get_center(), other, here->get_collision_mask(), {});
	});
}

/// Whether the higher one stands on a roof over the other's head.
template <typename D, typename Box>
static bool has_floor_between(auto *one, const Box &own, auto *other, const Box &its) {
	const bool is_below = (its.get_center() - own.get_center()).dot(other->get_up_direction()) > 0;
	const Box &low = is_below ? own : its, &high = is_below ? its : own;
	typename D::Vector at_his_feet = low.get_center();
	at_his_feet.y = std::clamp(at_his_feet.y, high.position.y, high.get_end().y);
	const auto ray =
			D::RayQuery::create(low.get_center(), at_his_feet, one->get_collision_mask(), itself(one) + itself(other));
	return !space_around(one)->intersect_ray(ray).is_empty();
}

static float half_width_of(const Rect2 &box) { return box.size.x / 2; }
static float half_width_of(const AABB &box) { return std::max(box.size.x, box.size.z) / 2; }

/// Whoever stops further off than a blade reaches shoots. Who is wide has to stop further off.
static bool shoots(const auto &own, double reach) {
	return reach > 4 * half_a_metre(own.position) + half_width_of(own);
}

/// Whether one has his feet above the other's head, as on a balcony, by more than half of the reach: a rat reaches whoever stands
/// a bit uphill, and an archer whoever stands on a tower. Nobody reaches through the floor that he stands on, however thin.
static bool is_on_another_floor(Node *body, Node *other, double reach) {
	return ask_of_boxes(body, other, [&]<typename D>(D, auto *here, const auto &own, auto *there, const auto &its) {
		const float gap = gap_over_head(own, its);
		const float arm = 2 * half_a_metre(its.position);
		const auto has_roof = [&] { return has_floor_between<D>(here, own, there, its); };
		const bool is_archer = shoots(own, reach);
		if (gap < (is_archer ? reach / 2 : std::min<double>(reach / 2, arm))) {
			// Further than an arm's length, an archer shoots past the edge of a roof.
			return gap > 0 && gap < arm && has_roof();
		}
		// From below a porch, too, he shoots at whom he has in sight.
		return !is_archer ||
				(has_roof() &&
						!is_line_clear(
								body, own.get_center(), its.get_center(), other, here->get_collision_mask(), {}));
	});
}

/// Whether the body has walked off a ledge, or off somebody's head, and still falls. Not for who has jumped: he bites in the air.
static bool falls_off_ledge(Node *body) {
	bool falls = false;
	with_twin<CharacterBody2D, CharacterBody3D>(body, [&](auto *character) {
		falls = !character->is_on_floor() && character->get_velocity().dot(character->get_up_direction()) < 0 &&
				last_grounded_frame(character) >= 0;
	});
	return falls;
}

/// As whoever is above somebody is, wherever in their bodies the two have their origins.
static bool is_higher_up(Node *body, const Node *other) {
	bool is_higher = false;
	with_twin<CharacterBody2D, CharacterBody3D>(body, [&](auto *character) {
		const auto here = character->get_global_position(), there = decltype(here)(node_position(other));
		is_higher = (here - there).dot(character->get_up_direction()) > half_a_metre(here) / 2;
	});
	return is_higher;
}

/// How far from the middle of a box no part of it is.
static float clear_of(const Rect2 &box) { return box.size.x / 2; }
static float clear_of(const AABB &box) { return Vector2(box.size.x, box.size.z).length() / 2; }

/// Where a body above somebody lands beside him: behind him when he runs, as nobody gets ahead of who carries him, else on the
/// side on which it is. As long as there is room to fall.
template <typename Character, typename Box>
static Variant place_beside(Character *body, const Box &own, Character *other, const Box &its) {
	using V = SCVectorOf<Character>;
	const int half_turn = std::is_same_v<V, Vector2> || is_seen_from_the_side(body) ? 1 : 4;
	const V up = other->get_up_direction(), gap = own.get_center() - its.get_center(), off = with_rise(gap, up, 0);
	const V run = with_rise(other->get_real_velocity(), up, 0);
	const float half = half_a_metre(up);
	V side = run.length() > half ? -run : off;
	if (side == V()) {
		side.x = 1;
	}
	const V aside = side.normalized() * (clear_of(own) + clear_of(its) + half / 2);
	const V over_him = body->get_global_position() - off, down_to_his_chest = up * (own.size.y / 2 - gap.dot(up));
	for (int turn = 0; turn <= 2 * half_turn; turn++) {
		// To both sides of that one, further and further round.
		const double angle = (turn % 2 ? 1 : -1) * ((turn + 1) / 2) * Math::PI / half_turn;
		const V beside = over_him + turned(aside, angle);
		if (is_way_free(body, beside, down_to_his_chest)) {
			return with_rise(beside, up, other->get_global_position().dot(up));
		}
	}
	return Variant();
}

Variant place_to_get_down_to(Node *body, Node *other, double reach) {
	Variant found;
	if (!is_higher_up(body, other)) {
		return found;
	}
	ask_of_boxes(body, other, [&]<typename D>(D, auto *here, const auto &own, auto *there, const auto &its) {
		const float half = half_a_metre(own.position), gap = gap_over_head(own, its);
		// Heads may be round. And the engine has who rides on one off the floor in every other tick.
		const bool is_on_head = gap > -half / 2 && own.grow(half / 8).intersects(its);
		const auto is_on_ledge = [&] {
			const double near_enough = reach + clear_of(own) + clear_of(its) + half;
			return gap > -half / 8 && ai_distance(body, node_position(other), true) <= near_enough &&
					!shoots(own, reach) &&
					(falls_off_ledge(body) || (stands_on_floor(body) && stands_on_floor(other))) &&
					!has_floor_between<D>(here, own, there, its);
		};
		if (is_on_head || is_on_ledge()) {
			found = place_beside(Object::cast_to<std::remove_pointer_t<decltype(there)>>(here), own, there, its);
		}
		return true;
	});
	return found;
}

bool has_come_to(Node *body, Node *other, bool is_near, bool was_there, double reach, bool falls) {
	const bool has_to_land = falls && !was_there && falls_off_ledge(body);
	return !has_to_land && (is_near || leans_on(body, other) || is_held_up_beside(body, other, reach)) &&
			!(falls && is_on_another_floor(body, other, reach));
}

/// Whether the place lies on another floor, to which the agent's mesh leads.
static bool leads_to_another_floor(Node *body, const Variant &place, double near_enough, const SCStride &stride) {
	constexpr double STOREY = 1.5;
	const Node3D *deep = stride.falls ? Object::cast_to<Node3D>(body) : nullptr;
	NavigationAgent3D *agent = deep ? Object::cast_to<NavigationAgent3D>(navigation_agent_of(body)) : nullptr;
	const RID map = agent ? built_map_of(agent) : RID();
	if (!map.is_valid()) {
		return false;
	}
	const double ground = ground_below(map, to_vector3(place)).y;
	if (std::abs(ground - ground_below(map, deep->get_global_position()).y) < std::max(STOREY, near_enough / 2)) {
		return false;
	}
	aim_agent(agent, place);
	return !agent->is_navigation_finished() && std::abs(agent->get_final_position().y - ground) < STOREY;
}

double way_left_to(Node *body, const Variant &place, double near_enough, const SCStride &stride) {
	const double distance = ai_distance(body, place, stride.falls);
	const bool is_near = distance <= near_enough + length_of(stride);
	return is_near && leads_to_another_floor(body, place, near_enough, stride) ? std::numeric_limits<double>::infinity()
																			   : distance;
}

namespace {

constexpr double TURN = Math::PI / 12;

/// The smallest turn off a way, to one side or the other, that is accepted.
template <typename F>
std::optional<double> turn_aside(int first, int last, F &&accept) {
	for (int turn = first; turn <= last; turn++) {
		for (const double side : {1.0, -1.0}) {
			if (accept(side * turn * TURN)) {
				return side * turn * TURN;
			}
		}
	}
	return std::nullopt;
}

/// Until when somebody counts as at a rim, and doesn't turn back there: where two ways are as good, he would tremble.
struct AtRim {
	uint64_t until = 0, runs_on_until = 0;
};

/// From a safe turn as near to the rim as it gets, and a bit off it again: who runs right on the rim slips off.
template <typename F>
double off_the_rim(double turn, F &&is_safe) {
	constexpr int REFINEMENTS = 3;
	const double rimward = turn == 0 && is_safe(-TURN) ? TURN : -std::copysign(TURN, turn);
	double too_far = turn + rimward;
	if (is_safe(too_far)) {
		return turn;
	}
	for (int i = 0; i < REFINEMENTS; i++) {
		const double between = (turn + too_far) / 2;
		(is_safe(between) ? turn : too_far) = between;
	}
	return is_safe(turn - rimward) ? turn - rimward : turn;
}

/// By how much a body turns off a way to run along a rim instead of over it; none when it can't. It runs on as it does for as long
/// as it can.
template <typename Character, typename V, typename F>
std::optional<double> turn_along_rim(Character *body, const V &way, F &&is_safe) {
	constexpr int SQUARE = 6;
	constexpr float SHARP = 0.5f;
	static auto &rims = *new SCByObject<AtRim>;
	AtRim &rim = rims.of(body->get_instance_id());
	const uint64_t now = Engine::get_singleton()->get_physics_frames();
	const uint64_t in_a_second = now + (uint64_t)Engine::get_singleton()->get_physics_ticks_per_second();
	if (!is_safe(0)) {
		rim.until = in_a_second;
	} else if (now >= rim.until) {
		return 0;
	}
	const V runs = direction_of(way_to(body, body->get_global_position() + body->get_velocity()));
	std::optional<double> turn = turn_aside(0, SQUARE,
			[&](double aside) { return runs.dot(direction_of(turned(way, aside))) > SHARP && is_safe(aside); });
	if (!turn && now >= rim.runs_on_until) {
		turn = turn_aside(0, SQUARE, is_safe);
		rim.runs_on_until = in_a_second;
	}
	return turn ? off_the_rim(*turn, is_safe) : turn;
}

/// Where a body that falls goes instead of over a cliff: along its rim, or nowhere.
Variant place_off_cliffs(Node *body, const Variant &place, const SCStride &stride) {
	Variant found = place;
	with_twin<CharacterBody2D, CharacterBody3D>(body, [&](auto *character) {
		const auto here = character->get_global_position(), way = way_to(character, place);
		const auto is_safe = [&](double turn) {
			return !is_cliff_toward(body, here + turned(way, turn), length_of(stride));
		};
		const std::optional<double> turn =
				stride.has_room_aside ? turn_along_rim(character, way, is_safe) : turn_aside(0, 0, is_safe);
		found = turn ? here + turned(way, *turn) : here;
	});
	return found;
}

} // namespace

Variant place_out_of_corner(Node *body, const Variant &place, const SCStride &stride) {
	constexpr int NEARLY_BACK = 11;
	Variant found;
	with_twin<CharacterBody2D, CharacterBody3D>(body, [&](auto *character) {
		const auto here = character->get_global_position(), way = way_to(character, place);
		const std::optional<double> turn = turn_aside(1, NEARLY_BACK, [&](double aside) {
			const auto ahead = turned(way, aside);
			return is_way_free(character, off_floor(here), direction_of(ahead) * (2 * half_a_metre(here))) &&
					!(stride.falls && is_cliff_toward(body, here + ahead, length_of(stride)));
		});
		const double squeezes = UtilityFunctions::randf() < 0.5 ? -Math::PI / 2 : Math::PI / 2;
		found = here + turned(way, turn.value_or(squeezes));
	});
	return found;
}

bool steer_toward(
		SCMachineBase *machine, Node *body, const Variant &place, double stop_within, const SCStride &stride) {
	const bool is_flat = Object::cast_to<Node2D>(body);
	if (place.get_type() == Variant::NIL || (!is_flat && !Object::cast_to<Node3D>(body))) {
		return false;
	}
	// Nobody ends up exactly at a place.
	const double near_enough = std::max(stop_within, is_flat ? 0.01 : 0.001);
	const double way_left = way_left_to(body, place, near_enough, stride);
	if (way_left <= near_enough) {
		halt_body(machine, body, stride);
		return true;
	}
	const Variant corner = is_flat ? led_to<NavigationAgent2D>(body, to_vector2(place), stride)
								   : led_to<NavigationAgent3D>(body, to_vector3(place), stride);
	if (corner.get_type() != Variant::NIL) {
		step_toward(machine, body, corner, way_left, stride);
		return false;
	}
	if (stride.minds_edges && stride.falls && floor_ends_toward(body, place, std::min(way_left, length_of(stride)))) {
		halt_body(machine, body, stride);
		return true;
	}
	const bool may_fall = stride.shuns_cliffs && stride.falls;
	step_toward(machine, body, may_fall ? place_off_cliffs(body, place, stride) : place, way_left, stride);
	return false;
}

bool SCHeadway::is_stuck(const Node *body, double arrive_within, const SCStride &stride) {
	constexpr double LONGEST = 1.0;
	const double hardly = std::max(0.25 * stride.speed, 0.1 * arrive_within);
	if (anchor.get_type() == Variant::NIL || ai_distance(body, anchor, stride.falls) > hardly) {
		anchor = node_position(body);
		stuck_for = 0;
		return false;
	}
	stuck_for += stride.delta;
	return stuck_for >= LONGEST;
}

bool walk_toward(SCMachineBase *machine, Node *body, const Variant &place, double arrive_within, const SCStride &stride,
		SCHeadway &headway) {
	if (!steer_toward(machine, body, place, arrive_within, stride)) {
		if (!headway.is_stuck(body, arrive_within, stride)) {
			return false;
		}
		halt_body(machine, body, stride);
	}
	headway = {};
	return true;
}

// ---- In the fast lane ----

bool moves_by_position(const Node *body) {
	return (Object::cast_to<Node2D>(body) || Object::cast_to<Node3D>(body)) && !Object::cast_to<PhysicsBody2D>(body) &&
			!Object::cast_to<PhysicsBody3D>(body) && !navigation_agent_of(body);
}

SCFastLane *lane_instead_of(SCMachineBase *machine, Object *action, Node *body) {
	const bool has_own_script = live_object(action->get_script());
	const bool reads_variables = !((StringName)SC_SETTING(action, speed_variable)).is_empty() ||
			!((Dictionary)SC_SETTING(action, from_variables)).is_empty();
	if (has_own_script || reads_variables || (double)SC_SETTING(action, update_interval) > 0 ||
			(bool)SC_SETTING(action, turn_to_face) || !moves_by_position(body)) {
		return nullptr;
	}
	SCFastLane *lane = Object::cast_to<SCFastLane>(fast_lane_for(machine));
	if (lane) {
		note_moved_by_position(body);
	}
	return lane;
}
