// What Jump does while a machine runs.
//
// Its first update tries to jump. In the air it may hold the jump back for a moment and try again until the body lands. It
// finishes one tick after the launch, and moves the body all along, unless somebody else has done so in that frame.
#include "common/addon_script.h"
#include "common/own_memory.h"
#include "kinds/action_shapes.h"
#include "kinds/physics/jump.h"
#include "kinds/physics/jump_arc.h"
#include "world/body_notes.h"
#include "world/characters.h"

#include <godot_cpp/classes/engine.hpp>

#include <type_traits>
#include <utility>

namespace {

/// For how many seconds it may still jump off what it has left.
double grace_of(Object *action) {
	const double grace = SC_SETTING(action, still_allowed_after_a_ledge);
	return (bool)SC_SETTING(action, only_from_the_floor) && grace > 0 ? grace : 0;
}

/// Whether the body stands on the floor, or did so moments ago.
template <typename Body>
bool has_footing(Object *action, const Body *body) {
	if (body->is_on_floor()) {
		return true;
	}
	const double grace = grace_of(action);
	if (grace == 0) {
		return false;
	}
	const Engine *engine = Engine::get_singleton();
	const double frames = std::ceil(std::max(1, engine->get_physics_ticks_per_second()) * grace);
	return (double)last_grounded_frame(body) >= (double)engine->get_physics_frames() - frames;
}

/// The way off the wall that the body touches or left moments ago, and zero without one. Players press the key away from
/// the wall as they jump, and whoever walks the body then takes it off the wall first.
template <typename Body>
SCVectorOf<Body> way_off_wall(Object *action, Body *body) {
	using V = SCVectorOf<Body>;
	using Collision = std::conditional_t<std::is_same_v<V, Vector2>, KinematicCollision2D, KinematicCollision3D>;
	if (body->is_on_wall()) {
		return std::is_same_v<V, Vector2> ? body->get_wall_normal() : -way_into_wall(body);
	}
	const V up = body->get_up_direction();
	const V way_back = with_rise(body->get_velocity(), up, 0) * (float)-grace_of(action);
	Ref<Collision> wall;
	wall.instantiate();
	if (way_back == V() || !is_in_a_space(body) || !body->test_move(body->get_global_transform(), way_back, wall)) {
		return V();
	}
	const V normal = wall->get_normal();
	const bool is_steep = std::abs(normal.dot(up)) < std::cos(body->get_floor_max_angle());
	return is_steep ? with_rise(normal, up, 0).normalized() : V();
}

double own_or_walk_gravity(Object *action, const Object *body) {
	const double gravity = SC_SETTING(action, gravity);
	return Math::is_zero_approx(gravity) ? (double)body->get_meta(SCJumpAction::walk_gravity(), 0.0) : gravity;
}

template <typename Body>
void launch(SCMachineBase *machine, Object *action, Body *body, const SCVectorOf<Body> &off_wall) {
	const double height = number_or_variable(machine, SC_SETTING(action, height), SC_SETTING(action, height_variable));
	const double pull = gravity_out_of_water(body, own_or_walk_gravity(action, body));
	const double hang = body->get_meta(SCJumpAction::hangs(), 1.0);
	// Against a pull upwards there is no such speed.
	const double speed = finite_or_zero(
			SCJumpAction::launch_speed(pull, std::max(height, 0.0), hang, SCMoveCharacterAction::TOP_LASTS));
	body->set_velocity(with_rise(body->get_velocity(), body->get_up_direction(), speed));

	if (off_wall != SCVectorOf<Body>()) {
		const float away = (float)finite_or_zero(SC_SETTING(action, away_from_wall));
		move_script.call(SC_NAME("add_push"), body, off_wall * away);
	}
	const StringName cut_short_input = SC_SETTING(action, cut_short_input);
	if (!cut_short_input.is_empty()) {
		body->set_meta(SC_NAME("tallowmere_cut_short"), cut_short_input);
		body->set_meta(SC_NAME("tallowmere_cut_from"), speed);
	}
	// Or the time allowed after a ledge would give a second jump.
	forget_grounded(body);
}

struct Attempt {
	/// It is still to try.
	bool to_do = false;
	/// It waits to land, and for how long it has.
	bool waiting = false;
	double waited = 0;
	/// It has launched the body in the last tick.
	bool pushed = false;

	static void each(auto &&field) {
		field(SC_NAME("to_do"), &Attempt::to_do);
		field(SC_NAME("waiting"), &Attempt::waiting);
		field(SC_NAME("waited"), &Attempt::waited);
		field(SC_NAME("pushed"), &Attempt::pushed);
	}
};

/// Jumps, waits or gives up. Answers whether the body is still to be moved.
template <typename Body>
bool try_to_jump(SCMachineBase *machine, Object *action, int index, Attempt &attempt, Body *body) {
	const bool has_floor = has_footing(action, body);
	const SCVectorOf<Body> off_wall =
			!has_floor && (bool)SC_SETTING(action, off_walls) ? way_off_wall(action, body) : SCVectorOf<Body>();
	attempt.waiting = false;
	if (has_floor || off_wall != SCVectorOf<Body>() || !(bool)SC_SETTING(action, only_from_the_floor)) {
		const StringName jumped_event = SC_SETTING(action, jumped_event);
		launch(machine, action, body, off_wall);
		attempt.pushed = true;
		return goes_on_after(machine, jumped_event, body);
	}
	if ((double)SC_SETTING(action, waits_to_land_for) > attempt.waited) {
		attempt.waiting = true;
		return true;
	}
	machine->finish(index);
	return goes_on_after(machine, SC_SETTING(action, refused_event), body);
}

struct Jump final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		machine->memory<Attempt>(index).to_do = true;
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		Attempt &attempt = machine->memory<Attempt>(index);
		if (std::exchange(attempt.pushed, false)) {
			machine->finish(index);
		}
		bool tries = false;
		if (std::exchange(attempt.to_do, false)) {
			attempt.waited = 0;
			tries = true;
		} else if (attempt.waiting) {
			attempt.waited += delta;
			tries = true;
		}

		with_character(
				machine, SC_SETTING(action, body_path),
				[&](auto *body) {
					const double gravity = own_or_walk_gravity(action, body);
					const bool falls = falls_allowed(machine, action, body);
					if (!tries || try_to_jump(machine, action, index, attempt, body)) {
						SCJumpArc arc = walked_arcs.of(body->get_instance_id());
						arc.at_the_top = body->get_meta(SCJumpAction::hangs(), 1.0);
						machine->move_character(body, falls, arc.gravity_for(body, gravity), delta, arc.fastest_fall);
					}
				},
				[&](Node *other) {
					if (tries) {
						attempt.waiting = false;
						action->call(SC_NAME("_warn_jump"), machine, index, other);
						machine->finish(index);
					}
				});
	}
};

} // namespace

SC_NATIVES(jump) { register_native_action<Jump>("jump"); }
