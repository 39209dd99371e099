// What Move Character does while a machine runs.
//
// In each tick it works out the way that the body is to go and the speed that it is to have by then, eases the body's
// speed towards that, shapes gravity to the arc of a jump, and lets the machine move the body. Speeds along the up
// direction are left to gravity and Jump, unless the body doesn't fall. What Jump and the machine need to know stands on
// the body as metadata.
#include "common/own_memory.h"
#include "kinds/action_shapes.h"
#include "kinds/physics/jump_arc.h"
#include "kinds/reaching.h"
#include "kinds/steering.h"
#include "world/bodies.h"
#include "world/body_notes.h"
#include "world/characters.h"
#include "world/facing.h"
#include "world/velocity.h"

#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/viewport.hpp>

#include <limits>
#include <utility>

namespace {

// ---- Which way ----

/// The two parts that lie on the ground of a direction in space; a flat one as it is.
Vector2 on_the_ground(const Variant &direction) {
	if (direction.get_type() == Variant::VECTOR3 || direction.get_type() == Variant::VECTOR3I) {
		const Vector3 deep = direction;
		return Vector2(deep.x, deep.z);
	}
	return to_vector2(direction);
}

Vector2 way_of(
		SCMachineBase *machine, Object *action, const CharacterBody2D *body, const Variant &direction, bool falls) {
	Vector2 way = on_the_ground(direction);
	if ((int64_t)SC_SETTING(action, space) == SCMoveCharacterAction::LOCAL) {
		way = push_from(body, way);
	}
	return falls ? Vector2(way.x, 0) : way;
}

const Node3D *chosen_camera(SCMachineBase *machine, Object *action, const Node *body) {
	const NodePath path = SC_SETTING(action, camera_path);
	return path.is_empty() ? body->get_viewport()->get_camera_3d()
						   : Object::cast_to<Node3D>(machine_node_at(machine, path));
}

Vector3 way_of(
		SCMachineBase *machine, Object *action, const CharacterBody3D *body, const Variant &direction, bool falls) {
	const bool is_deep = direction.get_type() == Variant::VECTOR3 || direction.get_type() == Variant::VECTOR3I;
	const int64_t space = SC_SETTING(action, space);
	const bool is_led = space == SCMoveCharacterAction::CAMERA;
	note_leading_camera(body, is_led ? chosen_camera(machine, action, body) : nullptr);
	const Vector2 ground = on_the_ground(direction);
	Vector3 way = is_deep ? (Vector3)direction : Vector3(ground.x, 0, ground.y);
	if (space == SCMoveCharacterAction::SIDE_ON) {
		way = is_deep ? Vector3(way.x, way.y, 0) : Vector3(ground.x, -ground.y, 0);
		return falls ? Vector3(way.x, 0, 0) : way;
	}
	if (space == SCMoveCharacterAction::LOCAL) {
		way = push_from(body, way);
	} else if (is_led && !is_deep) {
		way = flat_way_for(body, ground);
	}
	return is_deep && !falls ? way : Vector3(way.x, 0, way.z);
}

// ---- Where to ----

/// Lets the kind word a problem that would come up in every tick.
void warn_of(SCMachineBase *machine, Object *action, int index, int problem, Node *body = nullptr) {
	warn_action_once(machine, action, index, SC_NAME("_warn_move"), problem, body);
}

/// The place to head for, or nil.
Variant goal_of(SCMachineBase *machine, Object *action, int index, int64_t heading) {
	if (heading == SCMoveCharacterAction::TOWARD_A_PLACE) {
		const Variant place = SC_SETTING(action, toward_place);
		const Node *node = live_node(place);
		return is_null_or_freed(place) || (node && !node->is_inside_tree()) ? Variant() : place;
	}
	const StringName variable = SC_SETTING(action, toward_variable);
	const NodePath path = SC_SETTING(action, toward_path);
	const Node *node = picked_node(machine, variable, path);
	if (!node && variable.is_empty()) {
		warn_of(machine, action, index,
				path.is_empty() ? SCMoveCharacterAction::NO_NODE_PICKED : SCMoveCharacterAction::NO_NODE_THERE);
	}
	const bool stands_in_the_world = Object::cast_to<Node2D>(node) || Object::cast_to<Node3D>(node);
	return stands_in_the_world ? node_position(node) : Variant();
}

// ---- How fast ----

/// How a speed may change in one tick.
struct Pace {
	/// By how much at most; 0 for any change.
	double change = 0;
	double fastest = std::numeric_limits<float>::max();

	Vector2 next(const Vector2 &now, const Vector2 &wanted) const {
		return (change > 0 ? now.move_toward(wanted, (float)change) : wanted).limit_length((float)fastest);
	}
	double next(double now, double wanted) const { return next(Vector2((float)now, 0), Vector2((float)wanted, 0)).x; }
};

Vector2 next_velocity(const Vector2 &now, const Vector2 &wanted, const Pace &pace, bool falls) {
	return falls ? Vector2((float)pace.next(now.x, wanted.x), now.y) : pace.next(now, wanted);
}
Vector3 next_velocity(const Vector3 &now, const Vector3 &wanted, const Pace &pace, bool falls) {
	const Vector2 ground = pace.next(Vector2(now.x, now.z), Vector2(wanted.x, wanted.z));
	return Vector3(ground.x, falls ? now.y : (float)pace.next(now.y, wanted.y), ground.y);
}

// ---- One tick ----

template <typename V>
struct Course {
	V way;
	/// The speed to have, as soon as it can be gained.
	V speed;
	Pace pace;
	bool is_there = false;
	/// From above somebody, where nobody has come to him.
	bool gets_down = false;
};

template <typename Body>
Course<SCVectorOf<Body>> course_of(
		SCMachineBase *machine, Object *action, int index, Body *body, Node *somebody, bool falls, double delta) {
	using V = SCVectorOf<Body>;
	// Nobody ends up exactly at a place. And bodies that touch stand a hair further apart than their sizes make.
	constexpr double THERE = 0.001, HAIR = std::is_same_v<V, Vector2> ? 0.5 : 0.02;
	Course<V> course;
	const double air = SC_SETTING(action, acceleration_in_the_air);
	const double acceleration = air > 0 && !body->is_on_floor() ? air : (double)SC_SETTING(action, acceleration);
	course.pace.change = acceleration * delta;

	const int64_t heading = SC_SETTING(action, heading);
	if (heading == SCMoveCharacterAction::TOWARD_A_NODE || heading == SCMoveCharacterAction::TOWARD_A_PLACE) {
		const Variant goal = goal_of(machine, action, index, heading);
		if (goal.get_type() == Variant::NIL) {
			return course;
		}
		const double reach = SC_SETTING(action, stop_within);
		const Variant beside = somebody ? place_to_get_down_to(body, somebody, reach) : Variant();
		course.gets_down = beside.get_type() != Variant::NIL && !is_deck_for(body, somebody);
		const V gap = way_to(body, course.gets_down ? beside : goal, falls);
		const double distance = gap.length();
		const double stop_within = course.gets_down ? 0 : reach;
		const double near_enough = stop_within > HAIR ? stop_within + HAIR : std::max(stop_within, THERE);
		course.is_there = distance <= near_enough;
		if (course.is_there) {
			// Whoever has stopped short of somebody looks at him.
			course.way = distance > HAIR ? gap.normalized() : V();
			return course;
		}
		course.way = gap.normalized();
		// No tick carries it past the place. Whoever has arrived once keeps pace with somebody slower who walks on: at his
		// own speed he would stop over and over.
		const bool follows = machine->memory<SCArrival>(index).there;
		course.pace.fastest = (follows ? distance - near_enough : distance) / std::max(delta, 0.0001);
	} else {
		const Variant direction =
				value_or_variable(machine, SC_SETTING(action, direction), SC_SETTING(action, direction_variable));
		const V way = way_of(machine, action, body, direction, falls);
		course.way = way.is_finite() ? way : V();
		if (heading == SCMoveCharacterAction::A_VELOCITY) {
			course.speed = course.way;
			return course;
		}
		course.way = course.way.limit_length();
	}
	const double speed = number_or_variable(machine, SC_SETTING(action, speed), SC_SETTING(action, speed_variable));
	course.speed = course.way * (float)speed;
	return course;
}

template <typename V>
void turn_along(Object *action, Node *body, const V &way, bool falls, double delta) {
	if (way == V() || !(bool)SC_SETTING(action, turn_to_face)) {
		return;
	}
	if (std::is_same_v<V, Vector2> && falls) {
		set_faces_left(body, way.x < 0);
		return;
	}
	const double share = finite_or_zero((double)SC_SETTING(action, turn_speed) * delta);
	turn_toward(body, way, std::clamp(share, 0.0, 1.0), SCFront::X_AXIS);
}

/// Leaves a setting on the body for others to read; written only when it changes.
void leave_note(Object *body, const StringName &key, double value, double when_absent) {
	if (!Math::is_equal_approx((double)body->get_meta(key, when_absent), value)) {
		body->set_meta(key, value);
	}
}

/// Who was Side On to climb a ladder, and walks about the level again. In a game seen from the side, nobody is sent there.
bool walks_into_the_picture(const Object *action, const Vector3 &way) {
	constexpr float CLEARLY = 0.1f;
	return (int64_t)SC_SETTING(action, heading) == SCMoveCharacterAction::A_DIRECTION && std::abs(way.z) > CLEARLY;
}

Node *somebody_to_come_to(SCMachineBase *machine, Object *action) {
	return (int64_t)SC_SETTING(action, heading) == SCMoveCharacterAction::TOWARD_A_NODE
			? picked_node(machine, SC_SETTING(action, toward_variable), SC_SETTING(action, toward_path))
			: nullptr;
}

template <typename Body>
void walk(SCMachineBase *machine, Object *action, int index, Body *body, double delta) {
	constexpr bool IS_FLAT = std::is_same_v<Body, CharacterBody2D>;
	SCMachineBase::core_smooth_moved_in_physics(body);
	const bool falls = falls_allowed(machine, action, body);
	Node *somebody = somebody_to_come_to(machine, action);
	const bool minds_floors = falls && !hovers(somebody, body, machine->memory<SCArrival>(index));
	const auto course = course_of(machine, action, index, body, minds_floors ? somebody : nullptr, falls, delta);
	auto velocity = next_velocity(body->get_velocity(), course.speed, course.pace, falls);
	if constexpr (!IS_FLAT) {
		if ((int64_t)SC_SETTING(action, space) == SCMoveCharacterAction::SIDE_ON) {
			velocity.z = 0;
			note_seen_from_the_side(body);
		} else if (walks_into_the_picture(action, course.way)) {
			note_seen_from_the_side(body, false);
		}
	}
	body->set_velocity(velocity);
	turn_along(action, body, course.way, falls, delta);
	if constexpr (IS_FLAT) {
		if (course.is_there) {
			note_way(body, course.way);
		}
	}

	if (IS_FLAT || is_seen_from_the_side(body)) {
		const double corners = falls ? (double)SC_SETTING(action, slips_round_corners) : 0.0;
		leave_note(body, SC_NAME("tallowmere_corners"), corners, 0);
	}
	const double gravity = SC_SETTING(action, gravity);
	const SCJumpArc arc = {SC_SETTING(action, floats_at_the_top), SC_SETTING(action, falls_faster_than_it_rises),
			falls ? (double)SC_SETTING(action, fastest_fall) : 0.0};
	leave_note(body, SC_NAME("tallowmere_hangs_at_top"), arc.at_the_top, 1);
	leave_note(body, SC_NAME("tallowmere_walk_gravity"), gravity, 0);
	walked_arcs.of(body->get_instance_id()) = arc;

	// The event comes last: it can do anything to the body, the machine and the shared settings.
	const StringName arrived_event = SC_SETTING(action, arrived_event);
	machine->move_character(body, falls, arc.gravity_for(body, gravity), delta, arc.fastest_fall);
	SCArrival &arrival = machine->memory<SCArrival>(index);
	const bool is_there = !course.gets_down &&
			has_come_to(body, somebody, course.is_there, arrival, SC_SETTING(action, stop_within), minds_floors);
	if (is_there && !std::exchange(arrival.there, true)) {
		machine->send_event(arrived_event);
	}
}

struct MoveCharacter final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		machine->memory<SCArrival>(index) = {};
		machine->finish(index);
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		with_character(
				machine, SC_SETTING(action, body_path), [&](auto *body) { walk(machine, action, index, body, delta); },
				[&](Node *other) {
					warn_of(machine, action, index,
							other ? SCMoveCharacterAction::NOT_A_CHARACTER : SCMoveCharacterAction::NO_BODY, other);
				});
	}
};

} // namespace

SC_NATIVES(move_character) { register_native_action<MoveCharacter>("move_character"); }
