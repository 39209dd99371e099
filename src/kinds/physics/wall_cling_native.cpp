// What Wall Cling does while a machine runs: it caps the speed at which a character falls along a wall, and takes back
// what gravity added to its way since the last tick. Everything else is left to whoever moves the character.
#include "kinds/physics/wall_cling.h"
#include "kinds/shapes.h"
#include "world/characters.h"
#include "world/input.h"

namespace {

/// From further below, the character didn't slide there: it was set elsewhere, such as to a checkpoint.
template <typename Body>
constexpr double longest_slip = std::is_same_v<Body, CharacterBody2D> ? 32 : 1;

template <typename Body>
void slide_down(Dictionary memory, Body *body, double speed, double delta) {
	using V = SCVectorOf<Body>;
	const V up = body->get_up_direction();
	if (body->get_velocity().dot(up) < -speed) {
		body->set_velocity(with_rise(body->get_velocity(), up, -speed));
	}
	const Variant was_at = memory.get(SC_NAME("was_at"), Variant());
	if (was_at.get_type() == Variant(V()).get_type()) {
		const double slip = ((V)was_at - body->get_global_position()).dot(up) - delta * speed;
		if (slip > 0 && slip <= longest_slip<Body>) {
			body->move_and_collide(up * (float)slip);
		}
	}
	memory[SC_NAME("was_at")] = body->get_global_position();
}

template <typename Body>
void cling(SCMachineBase *machine, Object *action, int index, Body *body, double delta) {
	Dictionary memory = machine->slot(index);
	const auto is_noted = [&memory](const StringName &key) { return (bool)memory.get(key, false); };
	const StringName control = SC_SETTING(action, only_while_held);
	const double lets_go_after = SC_SETTING(action, lets_go_after);
	const double speed = std::max(0.0,
			number_or_variable(machine, SC_SETTING(action, slide_speed), SC_SETTING(action, slide_speed_variable)));
	const auto let_go = [&] {
		memory.erase(SC_NAME("was_at"));
		if (is_noted(SC_NAME("holding"))) {
			memory[SC_NAME("holding")] = false;
			machine->send_event(SC_SETTING(action, let_go_event));
		}
	};

	if (body->is_on_floor() || !body->is_on_wall() || (!control.is_empty() && !input_is_held(control))) {
		memory.erase(SC_NAME("tired"));
		return let_go();
	}
	if (is_noted(SC_NAME("tired"))) {
		return let_go();
	}
	if (!is_noted(SC_NAME("holding"))) {
		memory[SC_NAME("holding")] = true;
		memory[SC_NAME("held_for")] = 0.0;
		memory.erase(SC_NAME("was_at"));
		if (!goes_on_after(machine, SC_SETTING(action, clinging_event), body)) {
			return;
		}
	} else if (lets_go_after > 0) {
		const double held_for = (double)memory[SC_NAME("held_for")] + delta;
		memory[SC_NAME("held_for")] = held_for;
		if (held_for >= lets_go_after) {
			memory[SC_NAME("tired")] = true;
			return let_go();
		}
	}
	slide_down(memory, body, speed, delta);
}

struct WallCling final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		Dictionary memory = machine->slot(index);
		memory[SC_NAME("holding")] = false;
		memory.erase(SC_NAME("tired"));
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
