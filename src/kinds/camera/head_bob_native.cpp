// What Head Bob does while a machine runs.
//
// The walk is kept for the node that bobs, so it goes on smoothly when the next state bobs it too. After a pause it starts
// afresh.
#include "common/by_object.h"
#include "kinds/camera/added_offset.h"
#include "kinds/camera/head_bob.h"

#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/time.hpp>

#include <algorithm>
#include <utility>

namespace {

struct Walk {
	/// In milliseconds, when it was looked at last.
	int64_t seen = 0;
	double amount = 0, phase = 0;
	double dip_depth = 0, dip_time = 0;
	double falling = 0;
	bool was_in_air = false;
};

Walk &walk_of(const Node3D *node) {
	constexpr int64_t LONGEST_PAUSE = 250;
	static auto *const walks = new SCByObject<Walk>;
	Walk &walk = walks->of(node->get_instance_id());
	const int64_t now = (int64_t)Time::get_singleton()->get_ticks_msec();
	if (now - walk.seen > LONGEST_PAUSE) {
		walk = Walk();
	}
	walk.seen = now;
	return walk;
}

double stride_at(double stride, double full_speed, double speed) {
	const double at_full_speed = std::max(stride, 0.01);
	return speed > 0 && full_speed > 0 ? at_full_speed * std::sqrt(speed / full_speed) : at_full_speed;
}

/// How many times a foot has come down by then: at the lowest points of the bob.
double footfalls(double phase) { return std::floor(phase / std::numbers::pi + 0.5); }

struct HeadBob final : SCOffsetAction {
	using enum SCHeadBobAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		node_to_move(machine, action, index);
		machine->finish(index);
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		Node3D *node = node_to_move(machine, action, index);
		if (!node) {
			// A body's own camera may only rest, as another one shows the game.
			if (!Object::cast_to<PhysicsBody3D>(node_for_path(machine, SC_SETTING(action, node_path)))) {
				warn(machine, action, index, NO_NODE, nullptr);
			}
			return;
		}
		Walk &walk = walk_of(node);
		const CharacterBody3D *body = body_of(machine, action, node);
		if (!body) {
			warn(machine, action, index, NO_BODY, node);
			return;
		}
		if (!(delta > 0)) {
			return;
		}
		const double height = SC_SETTING(action, height), sway = SC_SETTING(action, sway);
		const StringName step_event = SC_SETTING(action, step_event);
		const StringName landed_event = SC_SETTING(action, landed_event);

		const bool steps = step(walk, body, SC_SETTING(action, stride), SC_SETTING(action, full_speed), delta);
		double dip = 0;
		const bool lands = fall(walk, body, SC_SETTING(action, landing_dip), delta, dip);
		add(machine, index,
				Vector3((float)(std::sin(walk.phase) * sway * walk.amount),
						(float)((std::cos(2 * walk.phase) - 1) / 2 * height * walk.amount + dip), 0));

		// Either can lead out of the state, which takes the offset off.
		if (steps) {
			send_at_last(machine, step_event);
		}
		if (lands) {
			send_at_last(machine, landed_event);
		}
	}

protected:
	Node3D *moved_of(Node3D *picked) override { return view_on(picked); }

private:
	static CharacterBody3D *body_of(SCMachineBase *machine, const Object *action, const Node *node) {
		const NodePath path = SC_SETTING(action, body_path);
		if (!path.is_empty()) {
			return Object::cast_to<CharacterBody3D>(machine_node_at(machine, path));
		}
		Node *above = node->get_parent();
		while (above && !Object::cast_to<CharacterBody3D>(above)) {
			above = above->get_parent();
		}
		return Object::cast_to<CharacterBody3D>(above);
	}

	/// Takes the walk further. Answers whether a foot came down that is to be heard.
	static bool step(Walk &walk, const CharacterBody3D *body, double stride, double full_speed, double delta) {
		constexpr double CATCHES_UP = 10, MOST = 1.5, HEARD_FROM = 0.2;
		const Vector3 velocity = body->get_velocity();
		const double speed = Vector2(velocity.x, velocity.z).length();
		const bool on_floor = body->is_on_floor();
		const double wanted = on_floor ? std::clamp(speed / std::max(full_speed, 0.01), 0.0, MOST) : 0;
		walk.amount += (wanted - walk.amount) * (1 - std::exp(-CATCHES_UP * delta));
		const double way = on_floor ? delta * speed * std::numbers::pi / stride_at(stride, full_speed, speed) : 0;
		const double before = std::exchange(walk.phase, std::fmod(walk.phase + way, FULL_TURN));
		return walk.amount > HEARD_FROM && footfalls(before + way) > footfalls(before);
	}

	/// Follows falls and the dip after them. Answers whether the body has just landed hard.
	static bool fall(Walk &walk, const CharacterBody3D *body, double landing_dip, double delta, double &r_dip) {
		constexpr double HARD = 2.5, HARDEST = 12, DEEPEST_AFTER = 0.085, OVER_AFTER = 12;
		const bool on_floor = body->is_on_floor();
		bool lands = false;
		if (!on_floor) {
			walk.falling = std::max(walk.falling, (double)-body->get_velocity().y);
		} else if (walk.was_in_air) {
			lands = walk.falling > HARD;
			if (lands) {
				walk.dip_depth = std::min(walk.falling / HARDEST, 1.0) * landing_dip;
				walk.dip_time = 0;
			}
			walk.falling = 0;
		}
		walk.was_in_air = !on_floor;
		if (!lands) {
			walk.dip_time += delta;
			const double along = walk.dip_time / DEEPEST_AFTER;
			if (along < OVER_AFTER) {
				r_dip = -walk.dip_depth * along * std::exp(1 - along);
			} else {
				walk.dip_depth = 0;
			}
		}
		return lands;
	}

	static void warn(SCMachineBase *machine, Object *action, int index, int which, Node *bobbing) {
		warn_action_once(machine, action, index, SC_NAME("_warn_head_bob"), which, bobbing);
	}
};

Variant stride_for(const Array &arguments) {
	return arguments.size() < 3 ? 0.0 : stride_at(arguments[0], arguments[1], arguments[2]);
}

} // namespace

SC_NATIVES(head_bob) {
	register_native_action<HeadBob>("head_bob");
	register_native_helper("head_bob_stride_at", &stride_for);
}
