// What Wall Cling does while a machine runs: it caps the speed at which a character falls along a wall, and takes back
// what gravity added to its way since the last tick. Everything else is left to whoever moves the character.
#include "common/by_object.h"
#include "common/own_memory.h"
#include "kinds/action_shapes.h"
#include "kinds/physics/wall_cling.h"
#include "world/characters.h"
#include "world/input.h"

#include <utility>

namespace {

struct Hold {
	bool holding = false;
	/// In seconds.
	double held_for = 0;
	/// It has held on for as long as it can, and has to leave the wall first.
	bool tired = false;
	/// Where the last tick left the character, as a vector of its world.
	Variant was_at;

	static void each(auto &&field) {
		field(SC_NAME("holding"), &Hold::holding);
		field(SC_NAME("held_for"), &Hold::held_for);
		field(SC_NAME("tired"), &Hold::tired);
		field(SC_NAME("was_at"), &Hold::was_at);
	}
};

/// What the state before knew, by the ids of the bodies: who has caught a wall, until one of these actions tells that they have
/// let go, and who is tired of it.
enum class Grip { HOLDS, TIRED };
SCByObject<Grip> grips;

bool is_known(const Node *body, Grip grip) {
	const Grip *known = grips.find(body->get_instance_id());
	return known && *known == grip;
}

/// From further below, the character didn't slide there: it was set elsewhere, such as to a checkpoint.
template <typename Body>
constexpr double longest_slip = std::is_same_v<Body, CharacterBody2D> ? 32 : 1;

template <typename Body>
void slide_down(Hold &hold, Body *body, double speed, double delta) {
	using V = SCVectorOf<Body>;
	const V up = body->get_up_direction();
	if (body->get_velocity().dot(up) < -speed) {
		body->set_velocity(with_rise(body->get_velocity(), up, -speed));
	}
	if (hold.was_at.get_type() == Variant(V()).get_type()) {
		const double slip = ((V)hold.was_at - body->get_global_position()).dot(up) - delta * speed;
		if (slip > 0 && slip <= longest_slip<Body>) {
			body->move_and_collide(up * (float)slip);
		}
	}
	hold.was_at = body->get_global_position();
}

template <typename Body>
void cling(SCMachineBase *machine, Object *action, int index, Body *body, double delta) {
	Hold &hold = machine->memory<Hold>(index);
	const StringName control = SC_SETTING(action, only_while_held);
	const double lets_go_after = SC_SETTING(action, lets_go_after);
	const double speed = std::max(0.0,
			number_or_variable(machine, SC_SETTING(action, slide_speed), SC_SETTING(action, slide_speed_variable)));
	const auto let_go = [&] {
		hold.was_at = Variant();
		const bool has_held = std::exchange(hold.holding, false) || is_known(body, Grip::HOLDS);
		if (hold.tired) {
			grips.of(body->get_instance_id()) = Grip::TIRED;
		} else {
			grips.forget(body->get_instance_id());
		}
		if (has_held) {
			machine->send_event(SC_SETTING(action, let_go_event));
		}
	};

	if (body->is_on_floor() || !body->is_on_wall() || (!control.is_empty() && !input_is_held(control))) {
		hold.tired = false;
		return let_go();
	}
	if (hold.tired || is_known(body, Grip::TIRED)) {
		hold.tired = true;
		return let_go();
	}
	if (!hold.holding) {
		hold = Hold();
		hold.holding = true;
		grips.of(body->get_instance_id()) = Grip::HOLDS;
		if (!goes_on_after(machine, SC_SETTING(action, clinging_event), body)) {
			return;
		}
	} else if (lets_go_after > 0) {
		hold.held_for += delta;
		if (hold.held_for >= lets_go_after) {
			hold.tired = true;
			return let_go();
		}
	}
	slide_down(hold, body, speed, delta);
}

struct WallCling final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		machine->memory<Hold>(index) = {};
		machine->finish(index);
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		with_character(
				machine, SC_SETTING(action, body_path), [&](auto *body) { cling(machine, action, index, body, delta); },
				[&](Node *other) { action->call(SC_NAME("_warn_wall_cling"), machine, index, other); });
	}
};

} // namespace

SC_NATIVES(wall_cling) { register_native_action<WallCling>("wall_cling"); }
