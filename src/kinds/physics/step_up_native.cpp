// What Step Up does while a machine runs: it lifts a character that a low step stopped, and gives it back the speed that
// the step took. The next move then carries it onto the step.
#include "kinds/physics/step_up.h"
#include "kinds/physics/swim.h"
#include "kinds/action_shapes.h"
#include "world/characters.h"

#include <cmath>

namespace {

template <typename Body>
void step_up(SCMachineBase *machine, Object *action, Body *body) {
	using V = SCVectorOf<Body>;
	constexpr double LEAST = 0.01;
	const double tallest =
			number_or_variable(machine, SC_SETTING(action, tallest_step), SC_SETTING(action, tallest_step_variable));
	const bool has_footing = body->is_on_floor() || body->has_meta(SCSwimAction::was_gravity());
	if (!(tallest > 0) || !has_footing || !body->is_on_wall()) {
		return;
	}
	// Who only stands beside a wall isn't walking into it.
	const bool has_asked = body->has_meta(SC_NAME("tallowmere_asked_speed"));
	const V asked = body->get_meta(SC_NAME("tallowmere_asked_speed"), V());
	const V into = way_into_wall(body);
	if (into == V() || (has_asked && !(asked.dot(into) > 0))) {
		return;
	}
	// Usually far enough for the next step, too. Where a stair, or the lintel of a door, is in the way there, a shorter look
	// finds the first step. A slope is no step: from so near, it would look like one.
	V landing;
	const auto lands = [&](double height, double ahead) {
		return find_landing(body, height, into * (float)ahead, landing);
	};
	const V up = body->get_up_direction();
	const bool is_upright = std::abs(body->get_wall_normal().dot(up)) < 0.1f;
	if (!lands(tallest, tallest) && !(is_upright && (lands(tallest, tallest / 4) || lands(tallest / 2, tallest / 4)))) {
		return;
	}
	const float rise = (landing - body->get_global_position()).dot(up);
	if (!(rise > LEAST)) {
		return;
	}
	body->set_global_position(body->get_global_position() + up * rise);
	if (has_asked) {
		body->set_velocity(with_rise(asked, up, body->get_velocity().dot(up)));
	}
	machine->send_event(SC_SETTING(action, stepped_event));
}

struct StepUp final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		// From now on the machine notes what speed it asked of the body.
		with_character(
				machine, SC_SETTING(action, body_path),
				[](auto *body) { body->set_meta(SC_NAME("tallowmere_steps_up"), true); }, [](Node *) {});
		machine->finish(index);
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		with_character(
				machine, SC_SETTING(action, body_path), [&](auto *body) { step_up(machine, action, body); },
				[&](Node *other) { action->call(SC_NAME("_warn_step_up"), machine, index, other); });
	}
};

} // namespace

SC_NATIVES(step_up) { register_native_action<StepUp>("step_up"); }
