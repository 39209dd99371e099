// What Jump does while a machine runs.
//
// Its first update tries to jump. In the air it may hold the jump back for a moment and try again until the body lands. It
// finishes one tick after the launch, and moves the body all along, unless somebody else has done so in that frame.
#include "common/addon_script.h"
#include "common/own_memory.h"
#include "kinds/physics/jump.h"
#include "kinds/physics/jump_arc.h"
#include "kinds/shapes.h"
#include "world/body_notes.h"
#include "world/characters.h"

#include <godot_cpp/classes/engine.hpp>

#include <utility>

namespace {

/// Whether the body stands on the floor, or did so moments ago.
template <typename Body>
bool has_footing(Object *action, const Body *body) {
	if (body->is_on_floor()) {
		return true;
	}
	const double grace = SC_SETTING(action, still_allowed_after_a_ledge);
	if (!(bool)SC_SETTING(action, only_from_the_floor) || !(grace > 0)) {
		return false;
	}
	const Engine *engine = Engine::get_singleton();
	const double frames = std::ceil(std::max(1, engine->get_physics_ticks_per_second()) * grace);
	return (double)last_grounded_frame(body) >= (double)engine->get_physics_frames() - frames;
}

double own_or_walk_gravity(Object *action, const Object *body) {
	const double gravity = SC_SETTING(action, gravity);
	return Math::is_zero_approx(gravity) ? (double)body->get_meta(SCJumpAction::walk_gravity(), 0.0) : gravity;
}

template <typename Body>
void launch(SCMachineBase *machine, Object *action, Body *body, bool off_wall) {
	const double height = number_or_variable(machine, SC_SETTING(action, height), SC_SETTING(action, height_variable));
	const double pull = scaled_gravity(body, own_or_walk_gravity(action, body));
	const double hang = body->get_meta(SCJumpAction::hangs(), 1.0);
	// Against a pull upwards there is no such speed.
	const double speed = finite_or_zero(
			SCJumpAction::launch_speed(pull, std::max(height, 0.0), hang, SCMoveCharacterAction::TOP_LASTS));
	body->set_velocity(with_rise(body->get_velocity(), body->get_up_direction(), speed));

	if (off_wall) {
		const float away = (float)finite_or_zero(SC_SETTING(action, away_from_wall));
		if constexpr (std::is_same_v<Body, CharacterBody2D>) {
			move_script.call(SC_NAME("add_push"), body, body->get_wall_normal() * away);
		} else {
			move_script.call(SC_NAME("add_push"), body, way_into_wall(body) * -away);
		}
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
	const bool off_wall = !has_floor && (bool)SC_SETTING(action, off_walls) && body->is_on_wall();
	attempt.waiting = false;
	if (has_floor || off_wall || !(bool)SC_SETTING(action, only_from_the_floor)) {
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
