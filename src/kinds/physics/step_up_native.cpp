// What Step Up does while a machine runs: it lifts a character that a low step stopped, and gives it back the speed that
// the step took. The next move then carries it onto the step.
//
// Rays measure the step where it was touched, from the ground in front of it to its top: a round foot touches an edge aslant,
// and may hang a little lower or higher than it stands. Whoever has just taken a step is on a stair, and the next steps are
// looked for ahead, so that he isn't stopped by each. Nobody else is asked about before he touches a wall.
#include "common/own_memory.h"
#include "kinds/action_shapes.h"
#include "kinds/physics/step_up.h"
#include "kinds/physics/swim.h"
#include "world/body_notes.h"
#include "world/characters.h"
#include "world/collision_shapes.h"

#include <godot_cpp/classes/engine.hpp>

#include <algorithm>
#include <cmath>

namespace {

/// In seconds, what is left of the time in which it is on a stair.
struct OnAStair {
	double left = 0;
	static void each(auto &&field) { field(SC_NAME("left"), &OnAStair::left); }
};

// ---- The step ----

float lowest_along(const Rect2 &box, const Vector2 &up) {
	return box.get_center().dot(up) - (box.size / 2).dot(up.abs());
}
float lowest_along(const AABB &box, const Vector3 &up) {
	return box.get_center().dot(up) - (box.size / 2).dot(up.abs());
}
template <typename Body>
float height_of_feet(Body *body) {
	std::conditional_t<std::is_same_v<Body, CharacterBody2D>, Rect2, AABB> box;
	const auto up = body->get_up_direction();
	return box_of_shapes(body, box) ? lowest_along(box, up) : body->get_global_position().dot(up);
}

/// Looks for ground to stand on, from a place so far down, and tells how high it is. A place inside of something has none.
template <typename Body, typename V>
bool find_ground(Body *body, const V &from, double depth, float &r_height) {
	using D = std::conditional_t<std::is_same_v<V, Vector2>, SCFlat, SCDeep>;
	const V up = body->get_up_direction();
	const auto ray = D::RayQuery::create(from, from - up * (float)depth, body->get_collision_mask(), itself(body));
	ray->set_hit_from_inside(true);
	typename D::Space *space = space_around(body);
	const Dictionary hit = space ? space->intersect_ray(ray) : Dictionary();
	if (hit.is_empty() || !is_floor_for(body, (V)hit[SC_NAME("normal")])) {
		return false;
	}
	r_height = ((V)hit[SC_NAME("position")]).dot(up);
	return true;
}

/// How high the step is whose face is touched there; 0 for what is no step.
template <typename Body, typename V>
float height_of_step(Body *body, const V &into, const V &touched, double tallest) {
	const double hair = tallest * 0.05;
	const V up = body->get_up_direction();
	float ground = 0, top = 0;
	// Across a gap, or out of the water, it counts from the feet.
	if (!find_ground(body, touched + up * (float)hair - into * (float)hair, tallest + hair, ground)) {
		ground = height_of_feet(body);
	}
	// The edge may be rounded. A slope that is too steep is higher than the tallest step by then.
	const V above = with_rise(touched, up, ground + tallest + hair);
	const bool has_top = find_ground(body, above + into * (float)hair, tallest + hair, top) ||
			find_ground(body, above + into * (float)tallest, tallest + hair, top);
	return has_top && top - ground <= tallest + hair / 10 ? top - ground : 0;
}

// ---- The lift ----

template <typename Body>
struct Stepper {
	using V = SCVectorOf<Body>;

	Body *body;
	double tallest;
	V up = body->get_up_direction();
	V here = body->get_global_position();
	/// What the mover asked for, along the ground. Nothing is known of who is moved by others.
	bool has_asked = body->has_meta(SC_NAME("tallowmere_asked_speed"));
	V asked = with_rise((V)body->get_meta(SC_NAME("tallowmere_asked_speed"), V()), up, 0);
	/// From here onto the step.
	V lift = V();

	/// A round foot comes off each step for a moment.
	bool has_footing(bool is_on_a_stair) const {
		constexpr int64_t HOPS_FOR = 4;
		if (body->is_on_floor() || body->has_meta(SCSwimAction::was_gravity())) {
			return true;
		}
		const int64_t frame = (int64_t)Engine::get_singleton()->get_physics_frames();
		return !rises(body) && (is_on_a_stair || last_grounded_frame(body) >= frame - HOPS_FOR);
	}

	/// Where to, if the wall that it touches there, or will touch that far ahead, is a step with room for it on top.
	bool find_lift(const V &into, const V &touched, double ahead = 0) {
		constexpr float LEAST = 0.01f;
		// Who only stands beside a wall isn't walking into it.
		if (has_asked && !(asked.dot(into) > 0)) {
			return false;
		}
		const float height = height_of_step(body, into, touched, tallest);
		lift = up * (height + (float)body->get_safe_margin());
		return height > LEAST && is_way_free(body, here, lift) &&
				is_way_free(body, here + lift, into * (float)(ahead + tallest * 0.1)) && lift_past_edge(into, height);
	}

	/// Who walks slowly, or almost along the step, would fall off its edge again before he is on it: he is put there.
	bool lift_past_edge(const V &into, float height) {
		constexpr int TRIES = 6;
		if (!has_asked || asked.dot(into) > tallest * 2) {
			return true;
		}
		Ref<SCCollisionOf<Body>> ground;
		ground.instantiate();
		auto there = body->get_global_transform();
		const V bit = into * (float)(tallest * 0.1);
		for (int i = 1; i <= TRIES; i++) {
			there.set_origin(here + lift + bit * i);
			if (body->test_move(there, up * -height, ground) && is_floor_for(body, (V)ground->get_normal())) {
				// Not on the very edge.
				const V onto = bit * (i + 1), above = here + lift;
				lift += onto;
				return is_way_free(body, above, onto);
			}
		}
		return false;
	}

	bool finds_touched_step() {
		return any_touched_wall(body, [this](const V &into, const V &touched) { return find_lift(into, touched); });
	}

	/// Goes the way that the next slide will take.
	bool finds_next_step(double delta) {
		constexpr int SLIDES = 4;
		V way = asked * (float)delta;
		auto there = body->get_global_transform();
		for (int slide = 0; slide < SLIDES && way != V(); slide++) {
			Ref<SCCollisionOf<Body>> hit;
			hit.instantiate();
			if (!body->test_move(there, way, hit)) {
				return false;
			}
			there.set_origin(there.get_origin() + hit->get_travel());
			const double ahead = (there.get_origin() - here).length();
			if (any_wall_in(body, *hit.ptr(),
						[&](const V &into, const V &touched) { return find_lift(into, touched, ahead); })) {
				return true;
			}
			way = hit->get_remainder().slide(hit->get_normal());
		}
		return false;
	}

	void take_step(double delta) {
		// Beside a wall, the engine would put it back on the ground first. It leaves those alone who rise.
		constexpr float HARDLY = 0.0005f;
		body->set_global_position(here + lift);
		if (has_asked) {
			const float rise = body->get_velocity().dot(up);
			const bool meets_a_wall = !is_way_free(body, here + lift, asked * (float)delta);
			body->set_velocity(with_rise(asked, up, meets_a_wall ? std::max(rise, HARDLY) : rise));
		}
	}
};

double tallest_step(SCMachineBase *machine, Object *action) {
	return number_or_variable(machine, SC_SETTING(action, tallest_step), SC_SETTING(action, tallest_step_variable));
}

template <typename Body>
void step_up(SCMachineBase *machine, Object *action, int index, Body *body, double delta) {
	constexpr double FROM_STEP_TO_STEP = 0.25;
	OnAStair &stair = machine->memory<OnAStair>(index);
	stair.left = std::max(stair.left - delta, 0.0);
	const bool is_on_a_stair = stair.left > 0;
	if ((!is_on_a_stair && !body->is_on_wall()) || !is_in_a_space(body)) {
		return;
	}
	const double tallest = tallest_step(machine, action);
	Stepper<Body> stepper = {body, tallest};
	if (tallest > 0 && stepper.has_footing(is_on_a_stair) &&
			(stepper.finds_touched_step() || (is_on_a_stair && stepper.finds_next_step(delta)))) {
		stair.left = FROM_STEP_TO_STEP;
		stepper.take_step(delta);
		machine->send_event(SC_SETTING(action, stepped_event));
	}
}

struct StepUp final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		// From now on the machine notes what speed it asked of the body.
		const double tallest = tallest_step(machine, action);
		with_character(
				machine, SC_SETTING(action, body_path),
				[=](auto *body) { body->set_meta(SC_NAME("tallowmere_steps_up"), tallest); }, [](Node *) {});
		machine->finish(index);
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		with_character(
				machine, SC_SETTING(action, body_path),
				[&](auto *body) { step_up(machine, action, index, body, delta); },
				[&](Node *other) { action->call(SC_NAME("_warn_step_up"), machine, index, other); });
	}
};

} // namespace

SC_NATIVES(step_up) { register_native_action<StepUp>("step_up"); }
