// How creatures get about; see the header.
#include "kinds/steering.h"

#include "common/by_object.h"
#include "common/twins.h"
#include "kinds/action_shapes.h"
#include "kinds/obstacles.h"
#include "sc_action.h"
#include "sc_fast_lane.h"
#include "world/agents.h"
#include "world/bodies.h"
#include "world/body_notes.h"
#include "world/facing.h"
#include "world/given.h"
#include "world/physics_queries.h"
#include "world/senses.h"
#include "world/velocity.h"
#include "world/ways.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/navigation_agent2d.hpp>
#include <godot_cpp/classes/navigation_agent3d.hpp>
#include <godot_cpp/classes/navigation_server3d.hpp>

#include <algorithm>
#include <cmath>
#include <limits>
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

// ---- On the way of an agent ----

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

/// Agents cut corners, and over a void, too. There, a body that falls keeps to the ground.
Variant corner_over_floor(Node *body, Node *agent, const Variant &corner, const SCStride &stride) {
	constexpr float HERE = 0.1f;
	const Node3D *deep = Object::cast_to<Node3D>(body);
	// Seen from the side, there is only one way to a corner.
	if (!stride.falls || !deep || !floor_ends_toward(body, corner, stride.length())) {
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
	const bool is_over_it = stride.falls && ai_distance(body, corner, true) <= stride.length();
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

SCStride stride_of(SCMachineBase *machine, Object *action, Node *body, double delta, const char *floating) {
	return {.speed = number_or_variable(machine, SC_SETTING(action, speed), SC_SETTING(action, speed_variable)),
			.falls = falls_allowed(machine, action, body, floating),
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

/// Whether the body falls from somewhere, and doesn't just leave a step. The mesh would lead it back up there, and once it has landed,
/// its way begins anew.
bool is_falling(const Node *body, const SCStride &stride) {
	constexpr float FAST = 3;
	const auto *character = stride.falls ? Object::cast_to<CharacterBody3D>(body) : nullptr;
	return character && !character->is_on_floor() && character->get_velocity().y < -FAST;
}

/// Where the body's agent leads it next on its way to a place. Nil once that has no way left, and without an agent.
template <typename Agent, typename V>
Variant led_to(Node *body, const V &place, const SCStride &stride) {
	Agent *agent = Object::cast_to<Agent>(navigation_agent_of(body));
	if (!agent || is_falling(body, stride)) {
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

/// Whether the place lies on another floor, to which the agent's mesh leads.
static bool leads_to_another_floor(Node *body, const Variant &place, double near_enough, const SCStride &stride) {
	constexpr double STOREY = 1.5;
	const Node3D *deep = stride.falls ? Object::cast_to<Node3D>(body) : nullptr;
	NavigationAgent3D *agent = deep ? Object::cast_to<NavigationAgent3D>(navigation_agent_of(body)) : nullptr;
	const RID map = agent ? built_map_of(agent) : RID();
	if (!map.is_valid() || !has_mesh(agent)) {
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
	const bool is_near = distance <= near_enough + stride.length();
	return is_near && leads_to_another_floor(body, place, near_enough, stride) ? std::numeric_limits<double>::infinity()
																			   : distance;
}

bool step_straight_toward(
		SCMachineBase *machine, Node *body, const Variant &place, double way_left, const SCStride &stride) {
	if (stride.minds_edges && stride.falls && floor_ends_toward(body, place, std::min(way_left, stride.length()))) {
		halt_body(machine, body, stride);
		return true;
	}
	const bool may_fall = stride.shuns_cliffs && stride.falls;
	step_toward(machine, body, may_fall ? place_off_cliffs(body, place, stride) : place, way_left, stride);
	return false;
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
	return step_straight_toward(machine, body, place, way_left, stride);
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
