// What Swim does while a machine runs.
//
// In the water the body weighs nothing, and its speed along the up direction is set in every tick; whoever walks it moves
// it.
#include "common/by_object.h"
#include "common/own_memory.h"
#include "kinds/action_shapes.h"
#include "kinds/physics/jump.h"
#include "kinds/physics/swim.h"
#include "world/bodies.h"
#include "world/characters.h"
#include "world/input.h"
#include "world/passing.h"
#include "world/water.h"

#include <algorithm>
#include <cmath>

namespace {

struct Dip {
	/// Who is in the water, by the id; 0 for nobody.
	uint64_t swimmer = 0;
	/// What is on the swimmer meanwhile.
	uint64_t mark = 0, weightless = 0;

	static void each(auto &&field) {
		field(SC_NAME("swimmer"), &Dip::swimmer);
		field(SC_NAME("mark"), &Dip::mark);
		field(SC_NAME("weightless"), &Dip::weightless);
	}
};

/// By the ids of the bodies: the id of the water in which one of these actions has found them, until one tells that they have
/// left it. That may happen between two states, or in a leap.
SCByObject<uint64_t> found_in;

/// The id of who was in the water until now; 0 for nobody.
uint64_t last_swimmer(const Dip &dip, const Node *body, const Node *water) {
	if (dip.swimmer != 0 || !body || !water) {
		return dip.swimmer;
	}
	const uint64_t *last = found_in.find(body->get_instance_id());
	return last && *last == water->get_instance_id() ? body->get_instance_id() : 0;
}

/// Scripts find on the body what it weighs out of the water.
void take_weight(SCMachineBase *machine, int index, Dip &dip, Node *body) {
	const Variant weight = body->get_meta(SC_NAME("tallowmere_gravity_scale"), 1.0);
	const uint64_t mark = put_on(body, SC_NAME("metadata/tallowmere_weight_out_of_water"), becomes(weight), COVERS);
	const uint64_t weightless = put_on(body, SC_NAME("metadata/tallowmere_gravity_scale"), becomes(0.0), SHADES);
	dip.mark = lasts_with_state(machine, index, mark);
	dip.weightless = lasts_with_state(machine, index, weightless);
}
void give_weight_back(Dip &dip) {
	dip.swimmer = 0;
	take_off(dip.mark);
	take_off(dip.weightless);
}

Node *chosen_water(SCMachineBase *machine, Object *action) {
	const NodePath path = SC_SETTING(action, water_path);
	return path.is_empty() ? nullptr : water_of(machine_node_at(machine, path));
}

struct Swim final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		machine->memory<Dip>(index).swimmer = 0;
		machine->finish(index);
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		Node *body = node_for_path(machine, SC_SETTING(action, body_path));
		const bool is_character = body && body->is_inside_tree() &&
				(Object::cast_to<CharacterBody2D>(body) || Object::cast_to<CharacterBody3D>(body));
		Node *water = chosen_water(machine, action);
		const bool is_in = is_character && is_monitoring(water) && is_covered(water, body);

		Dip &dip = machine->memory<Dip>(index);
		const uint64_t now_in = is_in ? body->get_instance_id() : 0;
		if (const uint64_t last = last_swimmer(dip, body, water); last != 0 && last != now_in) {
			found_in.forget(last);
			give_weight_back(dip);
			machine->send_event(SC_SETTING(action, left_event));
			return;
		}
		if (!is_in) {
			warn(machine, action, index, is_character ? nullptr : body, is_character, water);
			return;
		}
		if (dip.swimmer == 0) {
			dip.swimmer = now_in;
			found_in.of(now_in) = water->get_instance_id();
			take_weight(machine, index, dip, body);
			if (!goes_on_after(machine, SC_SETTING(action, entered_event), body)) {
				return;
			}
		}
		with_twin<CharacterBody2D, CharacterBody3D>(body, [&](auto *swimmer) {
			const double thrown = speed_when_thrown(swimmer, delta);
			const bool is_thrown = thrown > (double)SC_SETTING(action, swim_speed);
			const double own = speed_up(action, swimmer, water), speed = is_thrown ? std::max(thrown, own) : own;
			swimmer->set_velocity(with_rise(swimmer->get_velocity(), swimmer->get_up_direction(), speed));
		});
	}

private:
	static double gravity_on_land(const Node *body) {
		return gravity_out_of_water(body, body->get_meta(SCJumpAction::walk_gravity(), 0.0));
	}

	/// Who jumps, also off the ground of a ford, gets as high as on land.
	template <typename Body>
	static double speed_when_thrown(const Body *body, double delta) {
		return body->get_velocity().dot(body->get_up_direction()) - gravity_on_land(body) * delta;
	}

	/// How fast it has to rise from the surface to get onto the bank that it swims against; 0 without one that is hardly
	/// higher than the water.
	template <typename Body>
	static double speed_to_climb_out(Body *body, Node *water, double speed) {
		SCWaterLevels levels;
		if (!body->is_on_wall() || !measure_in_water(body, water, levels)) {
			return 0;
		}
		const float height = (float)(levels.head - levels.feet), depth = (float)(levels.surface - levels.feet);
		const float step = height / 4;
		if (depth > height - step) {
			return 0;
		}
		const auto up = body->get_up_direction();
		const auto over_the_bank = body->get_global_transform().translated(up * (depth + step));
		// Round feet touch the edge from above, so the normal alone would lead down into the bank.
		if (body->test_move(over_the_bank, body->get_wall_normal().slide(up).normalized() * -step)) {
			return 0;
		}
		return std::max(std::sqrt(2 * std::max(gravity_on_land(body), 0.0) * step), speed);
	}

	template <typename Body>
	static double speed_up(Object *action, Body *body, Node *water) {
		const StringName up = SC_SETTING(action, up_input), down = SC_SETTING(action, down_input);
		const double speed = SC_SETTING(action, swim_speed);
		if (!up.is_empty() && input_is_held(up)) {
			const double climbing = speed_to_climb_out(body, water, speed);
			return climbing > 0 ? climbing : speed_to_float(body, water, speed);
		}
		if (!down.is_empty() && input_is_held(down)) {
			return -speed;
		}
		const double drift = -(double)SC_SETTING(action, settles_at);
		return drift > 0 ? speed_to_float(body, water, drift) : drift;
	}

	/// Who rises comes to rest half out of the water.
	static double speed_to_float(Node *body, Node *water, double drift) {
		constexpr double EASE = 4;
		SCWaterLevels levels;
		if (!measure_in_water(body, water, levels)) {
			return drift;
		}
		return std::clamp(EASE * (levels.surface - (levels.feet + levels.head) / 2), -drift, drift);
	}

	/// Says what keeps anybody from ever getting into the water, if something does.
	static void warn(SCMachineBase *machine, Object *action, int index, Node *other, bool is_character, Node *water) {
		const int problem = !is_character ? SCSwimAction::NO_CHARACTER
				: !water				  ? SCSwimAction::NO_WATER
										  : SCSwimAction::NOT_MONITORING;
		if ((problem != SCSwimAction::NOT_MONITORING || !is_monitoring(water)) &&
				is_new_problem(machine, index, problem)) {
			action->call(SC_NAME("_warn_swim"), machine, index, problem, is_character ? water : other);
		}
	}
};

} // namespace

SC_NATIVES(swim) { register_native_action<Swim>("swim"); }
