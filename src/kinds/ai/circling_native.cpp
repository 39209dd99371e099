// What Keep Distance and Strafe Around do while a machine runs.
//
// Beside each other they share one body: each sets the part of its speed along its own direction and leaves the rest, so
// that the two add up. A body that only one of them drives would keep a sideways speed for good, and spiral outwards. So
// each drive is noted on the body: when there was exactly one in the last frame, and nobody else has changed the speed
// since, what lies across the direction is left over and goes.
#include "common/own_memory.h"
#include "common/twins.h"
#include "kinds/action_shapes.h"
#include "kinds/ai/circling.h"
#include "kinds/steering.h"
#include "world/characters.h"
#include "world/physics_queries.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <algorithm>
#include <optional>
#include <utility>

namespace {

// ---- Driving together ----

Vector2 along_floor(const Vector2 &speed, bool falls) { return falls ? Vector2(speed.x, 0) : speed; }
Vector3 along_floor(const Vector3 &speed, bool falls) { return Vector3(speed.x, 0, speed.z); }

/// Has the body go at this speed along the direction, backwards for one below zero. False at a cliff, over which it doesn't go.
/// Only to come near does it jump down a ledge: an archer stays on his wall.
template <typename Body>
bool drive_along(
		Body *body, const SCVectorOf<Body> &direction, double speed, const SCStride &stride, bool comes_near = false) {
	using V = SCVectorOf<Body>;
	const StringName &key = SC_NAME("tallowmere_drive");
	const V way = direction_of(direction);
	if (std::is_same_v<V, Vector3> && way == V()) {
		return true;
	}
	// The frame of the last drive, how many there were in it and in the one before, and the speed that came of it.
	Array record = body->has_meta(key) ? Array(body->get_meta(key)) : Array();
	if (record.size() != 4) {
		record = Array::make(-1, 0, 0, Variant());
		body->set_meta(key, record);
	}
	const int64_t frame = (int64_t)Engine::get_singleton()->get_physics_frames(), last = record[0];
	const int64_t before = last == frame ? record[2] : last == frame - 1 ? record[1] : Variant(0);

	V now = along_floor(body->get_velocity(), stride.falls);
	const bool drives_alone = last != frame && before == 1;
	if (drives_alone && record[3].get_type() == Variant(V()).get_type() && now.is_equal_approx(record[3])) {
		now = way * now.dot(way);
	}
	const V rest = now - way * now.dot(way);
	const auto leads_over_cliff = [&](const V &wanted) {
		constexpr float AT_HIS_POST = 0.5f;
		return stride.falls &&
				is_cliff_toward(body, body->get_global_position() + wanted, wanted.length() * stride.delta,
						comes_near ? DEEPEST_LEDGE : AT_HIS_POST);
	};
	now = rest + way * (float)speed;
	const bool is_held = leads_over_cliff(now);
	if (is_held) {
		now = leads_over_cliff(rest) ? V() : rest;
	}
	set_floor_speed(body, now, stride.falls);

	record[1] = last == frame ? (int64_t)record[1] + 1 : 1;
	record[0] = frame;
	record[2] = before;
	record[3] = now;
	return !is_held;
}

/// One tick of a character beside somebody: drive sets its speed, for the place where that one is; then it moves and
/// turns there. Gives whom it deals with, or nil when there is nobody or no character.
template <typename F>
Variant stay_beside(SCMachineBase *machine, Object *action, int index, double delta, F &&drive) {
	constexpr int NOT_A_CHARACTER = 0;
	Node *body = steered_body(machine, action);
	Node *target = find_target(machine, action, index, body);
	if (!body) {
		return Variant();
	}
	const SCStride stride = stride_of(machine, action, body, delta);
	if (!target) {
		halt_body(machine, body, stride);
		return Variant();
	}
	const Variant found = target, place = node_position(target);
	const bool is_character = with_twin<CharacterBody2D, CharacterBody3D>(body, [&](auto *character) {
		drive(character, place, stride);
		machine->move_character(character, stride.falls, 0.0, delta);
		if (stride.turns) {
			look_toward(character, place, stride);
		}
	});
	if (!is_character && is_new_problem(machine, index, NOT_A_CHARACTER)) {
		action->call(SC_NAME("_warn_not_character"), machine, index, body);
	}
	return is_character ? found : Variant();
}

// ---- Keep Distance ----

struct Standoff {
	bool settled = false;
	/// So much further off than the settings say.
	double further = 0;

	static void each(auto &&field) {
		field(SC_NAME("settled"), &Standoff::settled);
		field(SC_NAME("further"), &Standoff::further);
	}
};

/// By its last step. Whoever backs off along a wall still gets away, if slowly: he hasn't settled before he stands.
template <typename Body>
bool is_held_by_wall(const Body *body, double speed) {
	constexpr double SHARE = 0.1;
	return body->is_on_wall() && body->get_real_velocity().length() < SHARE * speed;
}

struct KeepDistance final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		machine->memory<Standoff>(index) = {false, UtilityFunctions::randf() * (double)SC_SETTING(action, spread)};
		machine->finish(index);
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		constexpr double STANDING = 1e-5;
		// Whoever is less than one step off goes no further than that. He follows somebody slower without stopping over and
		// over, and has settled all the while.
		bool is_a_step_off = false;
		const double further = machine->memory<Standoff>(index).further;
		const double nearest = (double)SC_SETTING(action, no_closer_than) + further;
		const double furthest = (double)SC_SETTING(action, no_further_than) + further;
		const StringName event = SC_SETTING(action, settled_event);
		double speed = 0;
		const Variant target = stay_beside(
				machine, action, index, delta, [&](auto *body, const Variant &place, const SCStride &stride) {
					const double distance = ai_distance(body, place, stride.falls);
					const double off = distance > furthest ? distance - furthest : std::min(distance - nearest, 0.0);
					const double steps = off / std::max(std::abs(stride.speed) * delta, 1e-9);
					is_a_step_off = std::abs(steps) < 1;
					speed = stride.speed * std::clamp(steps, -1.0, 1.0);
					// Who stands at a cliff, or with his back to a wall, has settled there.
					const bool is_cornered = speed < 0 && is_held_by_wall(body, -speed);
					const bool drives = drive_along(body, way_to(body, place, stride.falls), speed, stride, speed > 0);
					speed = drives && !is_cornered ? speed : 0;
				});
		if (target.get_type() == Variant::NIL) {
			return;
		}
		const bool is_settled = is_a_step_off || std::abs(speed) < STANDING;
		const bool was_settled = std::exchange(machine->memory<Standoff>(index).settled, is_settled);
		if (is_settled && !was_settled) {
			machine->send_event(event, target);
		}
	}
};

// ---- Strafe Around ----

/// Clockwise on the screen, and seen from above.
Vector2 sideways(const Vector2 &ahead) { return Vector2(ahead.y, -ahead.x); }
Vector3 sideways(const Vector3 &ahead) { return Vector3(ahead.z, 0, -ahead.x); }

struct Circle {
	/// 1 for clockwise, -1 for the other way round.
	double sign = 1;
	/// Until it turns round.
	std::optional<double> left;

	static void each(auto &&field) {
		field(SC_NAME("sign"), &Circle::sign);
		field(SC_NAME("left"), &Circle::left);
	}
};

struct StrafeAround final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		const int64_t way = SC_SETTING(action, way);
		const bool clockwise = way == SCStrafeAroundAction::CLOCKWISE ||
				(way != SCStrafeAroundAction::ANTICLOCKWISE && UtilityFunctions::randf() < 0.5);
		machine->memory<Circle>(index) = {
				clockwise ? 1.0 : -1.0, next_period(action, SC_SETTING(action, change_direction_every))};
		machine->finish(index);
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		stay_beside(machine, action, index, delta, [&](auto *body, const Variant &place, const SCStride &stride) {
			const auto ahead = direction_of(way_to(body, place));
			Circle &circle = machine->memory<Circle>(index);
			const float sign = (float)sign_now(circle, action, delta);
			if (!drive_along(body, sideways(ahead) * sign, stride.speed, stride)) {
				circle.sign = -circle.sign;
			}
			if (const double radius = SC_SETTING(action, radius); radius > 0) {
				// From a metre off on it comes back at full speed.
				const double off = (body->get_global_position().distance_to(place) - radius) / metre_for(body);
				drive_along(body, ahead, std::clamp(off, -1.0, 1.0) * stride.speed, stride);
			}
		});
	}

private:
	static double next_period(Object *action, double at_least) {
		return UtilityFunctions::randf() * (double)SC_SETTING(action, random_extra) + at_least;
	}

	/// Which way round it goes in this tick; it turns round when its time is up.
	static double sign_now(Circle &circle, Object *action, double delta) {
		const double period = SC_SETTING(action, change_direction_every);
		if (period <= 0) {
			return circle.sign;
		}
		const double left = circle.left.value_or(period) - delta;
		circle.left = left > 0 ? left : next_period(action, period);
		return circle.sign = left > 0 ? circle.sign : -circle.sign;
	}
};

} // namespace

SC_NATIVES(circling) {
	register_native_action<KeepDistance>("keep_distance");
	register_native_action<StrafeAround>("strafe_around");
}
