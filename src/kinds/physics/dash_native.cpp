// What Dash does while a machine runs.
//
// The way is worked out once, at the start. From then on it has the body for itself and sets its speed in each tick, the
// last one shortened so that the whole way is as long as it should be. When a character last dashed is remembered beyond
// the state, by body and action.
#include "common/by_object.h"
#include "common/own_memory.h"
#include "kinds/action_shapes.h"
#include "kinds/physics/dash.h"
#include "kinds/steering.h"
#include "world/body_notes.h"
#include "world/characters.h"
#include "world/facing.h"

#include <godot_cpp/classes/tween.hpp>

#include <algorithm>
#include <map>
#include <type_traits>
#include <utility>

namespace {

constexpr double SHORTEST = 0.0001;

// ---- Earlier dashes ----

/// The tweens that run until the next dash is allowed, by their ids. They stand still with the body, and the tree forgets
/// them at their end.
struct Start {
	uint64_t wait = 0, flight = 0;
};
/// What a body has dashed by, by the ids of the actions.
SCByObject<std::map<uint64_t, Start>> starts;

Ref<Tween> tween_for(Node *body) {
	const Ref<Tween> tween = body->create_tween();
	tween->set_process_mode(Tween::TWEEN_PROCESS_PHYSICS);
	return tween;
}

/// Looks after each step, whoever moves the body. It may stand for a moment only and jump again at once.
uint64_t begin_flight(Node *body) {
	constexpr double FOR_EVER = 1e9;
	const Ref<Tween> tween = tween_for(body);
	const uint64_t id = tween->get_instance_id();
	tween->tween_method(when_called(body, "Dash: until it lands",
								[id](Node *flying) {
									if (Tween *flight = Object::cast_to<Tween>(ObjectDB::get_instance(id));
											flight && stands_on_floor(flying)) {
										flight->kill();
									}
								}),
			0.0, 1.0, FOR_EVER);
	return id;
}

void note_start(Object *action, Node *body) {
	Start start;
	if (const double seconds = SC_SETTING(action, wait_between); seconds > 0) {
		const Ref<Tween> tween = tween_for(body);
		tween->tween_interval(seconds);
		start.wait = tween->get_instance_id();
	}
	if ((bool)SC_SETTING(action, one_until_it_lands)) {
		start.flight = begin_flight(body);
	}
	starts.of(body->get_instance_id())[action->get_instance_id()] = start;
}

bool is_under_way(uint64_t tween) {
	Tween *found = Object::cast_to<Tween>(ObjectDB::get_instance(tween));
	return found && found->is_running();
}

bool may_dash_again(Object *action, const Node *body) {
	const auto *dashes = starts.find(body->get_instance_id());
	if (!dashes || !dashes->contains(action->get_instance_id())) {
		return true;
	}
	const Start &last = dashes->at(action->get_instance_id());
	return !is_under_way(last.wait) && !is_under_way(last.flight);
}

// ---- Which way ----

/// Where the body goes by itself: not how it falls.
Vector2 moving_way(const CharacterBody2D *body) {
	const bool has_ground = body->get_motion_mode() == CharacterBody2D::MOTION_MODE_GROUNDED;
	return has_ground && is_seen_from_the_side(body) ? with_rise(body->get_velocity(), body->get_up_direction(), 0)
													 : body->get_velocity();
}
Vector3 moving_way(const CharacterBody3D *body) {
	Vector3 way = with_rise(body->get_velocity(), body->get_up_direction(), 0);
	if (is_seen_from_the_side(body)) {
		way.z = 0;
	}
	return way;
}
/// What is left of a speed against a wall leads nowhere. In pixels or metres a second.
template <typename V>
V but_for_a_hair(const V &speed) {
	constexpr float HAIR = std::is_same_v<V, Vector2> ? 1.0f : 0.03f;
	return speed.length() > HAIR ? speed : V();
}

/// A direction as it means the body; zero for what is no direction.
Vector2 meant_for(const CharacterBody2D *body, const Variant &direction) { return to_vector2(direction); }
Vector3 meant_for(const CharacterBody3D *body, const Variant &direction) {
	if (direction.get_type() == Variant::VECTOR2 || direction.get_type() == Variant::VECTOR2I) {
		return flat_way_for(body, direction);
	}
	return to_vector3(direction);
}

template <typename Body>
SCVectorOf<Body> chosen_way(SCMachineBase *machine, Object *action, Body *body) {
	switch ((int64_t)SC_SETTING(action, way)) {
		case SCDashAction::THE_WAY_IT_IS_MOVING: return but_for_a_hair(moving_way(body));
		case SCDashAction::THE_WAY_IT_IS_FACING: return meant_for(body, looks_along(body));
		case SCDashAction::A_DIRECTION:
			return meant_for(body,
					value_or_variable(machine, SC_SETTING(action, direction), SC_SETTING(action, direction_variable)));
		case SCDashAction::TOWARD_A_NODE: {
			const Node *node =
					picked_node(machine, SC_SETTING(action, toward_variable), SC_SETTING(action, toward_path));
			return has_place(node) ? way_to(body, node_position(node)) : SCVectorOf<Body>();
		}
		default: return {};
	}
}

// ---- The dash ----

struct DashCourse {
	/// It is still to begin.
	bool to_do = false;
	/// A vector of the body's world.
	Variant way;
	/// The seconds that are left of it.
	double left = 0;

	static void each(auto &&field) {
		field(SC_NAME("to_do"), &DashCourse::to_do);
		field(SC_NAME("way"), &DashCourse::way);
		field(SC_NAME("left"), &DashCourse::left);
	}
};

void refuse(SCMachineBase *machine, Object *action, int index) {
	machine->memory<DashCourse>(index).left = 0;
	machine->finish(index);
	machine->send_event(SC_SETTING(action, refused_event));
}

template <typename Body>
void dash(SCMachineBase *machine, Object *action, int index, Body *body, double delta) {
	using V = SCVectorOf<Body>;
	DashCourse &course = machine->memory<DashCourse>(index);
	const double seconds = std::max(SHORTEST, (double)SC_SETTING(action, seconds));
	const double distance =
			number_or_variable(machine, SC_SETTING(action, distance), SC_SETTING(action, distance_variable));
	const bool ignores_gravity = SC_SETTING(action, ignores_gravity);

	if (std::exchange(course.to_do, false)) {
		if (!may_dash_again(action, body)) {
			return refuse(machine, action, index);
		}
		const V way = chosen_way(machine, action, body).normalized();
		if (!way.is_finite() || way == V()) {
			action->call(SC_NAME("_warn_dash"), machine, index, (int)SCDashAction::NOWHERE_TO_GO, body);
			return refuse(machine, action, index);
		}
		note_start(action, body);
		course.way = way;
		course.left = seconds;
		if (!goes_on_after(machine, SC_SETTING(action, dashed_event), body)) {
			return;
		}
	} else if (course.left <= 0) {
		machine->finish(index);
		return;
	}

	const double step = std::min(delta, course.left);
	const double speed = distance / seconds * (delta > 0 ? step / delta : 1);
	const V up = body->get_up_direction();
	const V fall = ignores_gravity ? V() : up * std::min(up.dot(body->get_velocity()), 0.0f);
	body->set_velocity(fall + (V)course.way * (float)speed);
	if (!machine->move_character_alone(body, index, !ignores_gravity, delta)) {
		// Somebody moved the body before the dash had it, so its time starts with the next tick.
		return;
	}
	course.left -= step;
	const bool is_over = course.left <= SHORTEST;
	if (is_over) {
		course.left = 0;
		body->set_velocity(V());
		machine->let_character_go(index);
		machine->finish(index);
	}
}

struct Dash final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		machine->memory<DashCourse>(index) = {true, Variant(), 0};
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		with_character(
				machine, SC_SETTING(action, body_path), [&](auto *body) { dash(machine, action, index, body, delta); },
				[&](Node *other) {
					machine->let_character_go(index);
					action->call(SC_NAME("_warn_dash"), machine, index, (int)SCDashAction::NO_CHARACTER, other);
					machine->finish(index);
				});
	}

	/// One that is broken off would fly on at its speed.
	void exit(SCMachineBase *machine, Object *action, int index) override {
		const DashCourse course = machine->memory<DashCourse>(index);
		if (course.left <= 0) {
			return;
		}
		with_twin<CharacterBody2D, CharacterBody3D>(
				node_for_path(machine, SC_SETTING(action, body_path)), [&](auto *body) {
					const auto velocity = body->get_velocity();
					const decltype(body->get_velocity()) way = course.way;
					body->set_velocity(velocity - way * std::max(velocity.dot(way), 0.0f));
				});
	}
};

} // namespace

SC_NATIVES(dash) { register_native_action<Dash>("dash"); }
