// What Head Bob does while a machine runs.
//
// The walk is kept on the node that bobs, so it goes on smoothly when the next state bobs it too. After a pause it starts
// afresh, all but the offset that is still on the node.
#include "kinds/camera/added_offset.h"
#include "kinds/camera/head_bob.h"
#include "world/added_to_place.h"

#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/time.hpp>

#include <algorithm>

namespace {

Dictionary walk_of(Node3D *node) {
	constexpr int64_t LONGEST_PAUSE = 250;
	const int64_t now = (int64_t)Time::get_singleton()->get_ticks_msec();
	Dictionary walk = node->get_meta(bob_key(), Dictionary());
	if (walk.is_empty() || now - (int64_t)walk.get(SC_NAME("seen"), 0) > LONGEST_PAUSE) {
		Dictionary afresh;
		afresh[added_offset_key()] = walk.get(added_offset_key(), Vector3());
		node->set_meta(bob_key(), afresh);
		walk = afresh;
	}
	walk[SC_NAME("seen")] = now;
	return walk;
}

/// In place of the offset that is on the node.
void put_on(Node3D *node, Dictionary &walk, const Vector3 &offset) {
	const Vector3 change = offset - (Vector3)walk.get(added_offset_key(), Vector3());
	add_to_place(node, [&] { node->set_position(node->get_position() + change); });
	walk[added_offset_key()] = offset;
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
			warn(machine, action, index, NO_NODE, nullptr);
			return;
		}
		Dictionary walk = walk_of(node);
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
		const double amount = walk[SC_NAME("amount")], phase = walk[SC_NAME("phase")];
		const Vector3 offset((float)(std::sin(phase) * sway * amount),
				(float)((std::cos(2 * phase) - 1) / 2 * height * amount + dip), 0);
		put_on(node, walk, offset);

		// Either can lead out of the state, which takes the offset off.
		if (steps) {
			send_at_last(machine, step_event);
		}
		if (lands) {
			send_at_last(machine, landed_event);
		}
	}

protected:
	void begin(SCMachineBase *machine, Object *action, int index, Node3D *node) override { walk_of(node); }

	void take_off(Node3D *node) override {
		Dictionary walk = node->get_meta(bob_key(), Dictionary());
		put_on(node, walk, Vector3());
	}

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
	static bool step(Dictionary &walk, const CharacterBody3D *body, double stride, double full_speed, double delta) {
		constexpr double CATCHES_UP = 10, MOST = 1.5, HEARD_FROM = 0.2;
		const Vector3 velocity = body->get_velocity();
		const double speed = Vector2(velocity.x, velocity.z).length();
		const bool on_floor = body->is_on_floor();
		const double wanted = on_floor ? std::clamp(speed / std::max(full_speed, 0.01), 0.0, MOST) : 0;
		double amount = walk.get(SC_NAME("amount"), 0.0);
		amount += (wanted - amount) * (1 - std::exp(-CATCHES_UP * delta));
		walk[SC_NAME("amount")] = amount;

		const double phase = walk.get(SC_NAME("phase"), 0.0);
		const double next =
				on_floor ? phase + delta * speed * std::numbers::pi / stride_at(stride, full_speed, speed) : phase;
		walk[SC_NAME("phase")] = std::fmod(next, FULL_TURN);
		return amount > HEARD_FROM && footfalls(next) > footfalls(phase);
	}

	/// Follows falls and the dip after them. Answers whether the body has just landed hard.
	static bool fall(Dictionary &walk, const CharacterBody3D *body, double landing_dip, double delta, double &r_dip) {
		constexpr double HARD = 2.5, HARDEST = 12, DEEPEST_AFTER = 0.085, OVER_AFTER = 12;
		double depth = walk.get(SC_NAME("dip_depth"), 0.0), time = walk.get(SC_NAME("dip_time"), 0.0);
		double falling = walk.get(SC_NAME("falling"), 0.0);
		const bool on_floor = body->is_on_floor();
		bool lands = false;
		if (!on_floor) {
			falling = std::max(falling, (double)-body->get_velocity().y);
		} else if (walk.get(SC_NAME("was_in_air"), false)) {
			lands = falling > HARD;
			if (lands) {
				depth = std::min(falling / HARDEST, 1.0) * landing_dip;
				time = 0;
			}
			falling = 0;
		}
		if (!lands) {
			time += delta;
			const double along = time / DEEPEST_AFTER;
			if (along < OVER_AFTER) {
				r_dip = -depth * along * std::exp(1 - along);
			} else {
				depth = 0;
			}
		}
		walk[SC_NAME("dip_depth")] = depth;
		walk[SC_NAME("dip_time")] = time;
		walk[SC_NAME("falling")] = falling;
		walk[SC_NAME("was_in_air")] = !on_floor;
		return lands;
	}

	static void warn(SCMachineBase *machine, Object *action, int index, int which, Node *bobbing) {
		if (is_new_problem(machine, index, which)) {
			action->call(SC_NAME("_warn_head_bob"), machine, index, which, bobbing);
		}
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
