// What Move To, Rotate To and Scale To do while a machine runs.
#include "common/ids.h"
#include "kinds/transform/by_amount.h"
#include "kinds/transform/goals.h"
#include "kinds/transform/gradual.h"
#include "kinds/transform/kicks.h"
#include "kinds/transform/places.h"
#include "world/angles.h"
#include "world/facing.h"
#include "world/parent_space.h"
#include "world/velocity.h"

#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/core/math.hpp>

#include <cmath>

namespace {

// ---- What moves along with its parent ----
//
// A change by an amount is reckoned in the world as it was when the node set out. A door that opens on a moving train goes
// with the train.

void note_what_is_around(const Node *node, Dictionary memory) {
	if (const Node3D *solid = Object::cast_to<Node3D>(node)) {
		memory[SC_NAME("around")] = space_of_parent(solid);
	} else {
		memory[SC_NAME("around")] = space_of_parent(Object::cast_to<CanvasItem>(node));
	}
	memory[SC_NAME("parent")] = id_of(node->get_parent());
}

/// How what is around the node has moved since. Nothing for who has got another parent.
template <typename N>
auto carried_by(const N *node, const Dictionary &memory) {
	using Space = decltype(space_of_parent(node));
	const Space now = space_of_parent(node), then = memory.get(SC_NAME("around"), now);
	const bool is_carried =
			now != then && !is_flat(then) && memory[SC_NAME("parent")] == Variant(id_of(node->get_parent()));
	return is_carried ? now * then.affine_inverse() : Space();
}

// ---- Move To ----

/// Whether that lays a carried thing somewhere, where Put Down leaves it. At a mark of who carries it, it is still in his hands.
bool is_laid_at(const Node *thing, const Vector3 &place) {
	const Dictionary record = thing->get_meta(SC_NAME("tallowmere_carried"), Dictionary());
	const Dictionary holders = record.get("holders", Dictionary());
	for (const Variant &id : holders.keys()) {
		const Node *bearer = node_of((int64_t)id);
		const Array parts = bearer ? (Array)bearer->find_children("*", "", true, false) : Array();
		for (const Variant &part : parts) {
			const Node *mark = live_node(part);
			if (mark != thing && has_place(mark) && to_vector3(node_position(mark)).is_equal_approx(place)) {
				return false;
			}
		}
	}
	return !record.is_empty();
}

struct MoveTo final : SCGradualAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *node = placed_node(machine, action);
		if (!has_place(node)) {
			action->call(SC_NAME("_warn_move"), machine, index, node);
			machine->finish(index);
			return;
		}
		if (is_without_value(machine, action, SC_NAME("to"))) {
			machine->finish(index);
			return;
		}
		const Vector3 from = without_kicks(node, [&] { return to_vector3(node_position(node)); });
		Vector3 goal = to_vector3(SC_SETTING(action, to));
		Dictionary memory = machine->slot(index);
		memory.erase(SC_NAME("around"));
		if (SC_SETTING(action, relative)) {
			const Vector3 amount = SC_SETTING(action, the_other_way) ? -goal : goal;
			goal = goal_by_amount(machine, index, node, NodePath("position"), from,
					[amount](const Variant &place) -> Variant { return (Vector3)place + amount; });
			note_what_is_around(node, memory);
		}
		if (!SC_SETTING(action, relative) && is_laid_at(node, goal)) {
			node->set_meta(SC_NAME("tallowmere_laid_at"), goal);
		}
		// Or a hero who was set back would slide on by what has hit him before.
		node->remove_meta(SC_NAME("tallowmere_push"));
		set_out(machine, action, index, node,
				{.from = from, .goal = goal, .smooth = SC_SETTING(action, smooth), .bodies_in_physics = true});
	}
	void arrive(Node *node) const override { arrive_at_once(node); }

	void put(Node *node, const Variant &place, const Dictionary &memory) const override {
		// Or its weight would add up all the while, and it would slam down in the end.
		if (const RigidBody2D *body = Object::cast_to<RigidBody2D>(node); body && !body->is_freeze_enabled()) {
			set_velocity_of(node, Vector2());
		} else if (const RigidBody3D *body = Object::cast_to<RigidBody3D>(node); body && !body->is_freeze_enabled()) {
			set_velocity_of(node, Vector3());
		}
		if (const Node3D *solid = Object::cast_to<Node3D>(node)) {
			set_node_position(node, carried_by(solid, memory).xform(to_vector3(place)));
		} else {
			set_node_position(node, carried_by(Object::cast_to<CanvasItem>(node), memory).xform(to_vector2(place)));
		}
	}
};

// ---- Rotate To ----
//
// A Control and a relative turn go by the node's own rotation. A 2D node that turns to an angle goes by what is seen on the
// screen, whatever its parents are turned by. A 3D node turns by its tip, turn and roll in the world.

/// From one angle to the other by half a turn at most. Which way half a turn goes depends on the road.
double short_way(double from, double to, bool in_steps) {
	return in_steps ? Math::angle_difference(from, to) : Math::wrapf(to - from, -FULL_TURN / 2, FULL_TURN / 2);
}
Vector3 short_way(const Vector3 &from, const Vector3 &to, bool in_steps) {
	return Vector3((float)short_way(from.x, to.x, in_steps), (float)short_way(from.y, to.y, in_steps),
			(float)short_way(from.z, to.z, in_steps));
}

bool is_in_mirror(const Node *node) {
	const Node2D *flat = Object::cast_to<Node2D>(node);
	return flat && space_of_parent(flat).determinant() < 0;
}

struct RotateTo final : SCGradualAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *node = placed_node(machine, action);
		if (!has_place(node)) {
			action->call(SC_NAME("_warn_rotate"), machine, index, node);
			machine->finish(index);
			return;
		}
		Dictionary memory = machine->slot(index);
		if (runs_every_frame(action)) {
			const Variant goal = wanted(action, node);
			memory[SC_NAME("relative")] = false;
			memory[SC_NAME("goal")] = goal;
			put_without_kicks(node, goal, memory);
			return;
		}
		const bool relative = SC_SETTING(action, relative);
		memory[SC_NAME("relative")] = relative;
		if (relative) {
			note_what_is_around(node, memory);
		}
		set_out(machine, action, index, node,
				relative ? turn_by(machine, action, index, node)
						 : without_kicks(node, [&] { return turn_to(action, node); }));
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		if (!runs_every_frame(action)) {
			SCGradualAction::update(machine, action, index, delta);
			return;
		}
		Node *node = placed_node(machine, action);
		const Dictionary memory = machine->slot(index);
		if (!node || !memory.has(SC_NAME("goal"))) {
			machine->finish(index);
			return;
		}
		put_without_kicks(node, wanted(action, node), memory);
	}

	/// angle: in radians, as the whole turn.
	void put(Node *node, const Variant &angle, const Dictionary &memory) const override {
		Node2D *flat = Object::cast_to<Node2D>(node);
		if (flat && !memory[SC_NAME("relative")]) {
			flat->set_rotation(rotation_to_face_2d(flat, angle));
		} else {
			node->set(rotation_of(node), carried(node, angle, memory));
		}
	}

private:
	/// Only 3D nodes turn in the world.
	static Variant carried(Node *node, const Variant &angle, const Dictionary &memory) {
		const Node3D *solid = memory[SC_NAME("relative")] ? Object::cast_to<Node3D>(node) : nullptr;
		const Basis around = solid ? carried_by(solid, memory).basis.orthonormalized() : Basis();
		return around == Basis() ? angle : Variant((around * Basis::from_euler(angle)).get_euler());
	}

	static const StringName &rotation_of(const Node *node) {
		return is_2d_node(node) ? SC_NAME("rotation") : SC_NAME("global_rotation");
	}

	static Variant wanted(Object *action, const Node *node) {
		if (is_2d_node(node)) {
			return Math::deg_to_rad(finite_or_zero(SC_SETTING(action, angle)));
		}
		const Vector3 degrees(finite_or_zero(SC_SETTING(action, tip)), finite_or_zero(SC_SETTING(action, turn)),
				finite_or_zero(SC_SETTING(action, roll)));
		return degrees * (float)Math::deg_to_rad(1.0);
	}

	static SCGradualChange turn_by(SCMachineBase *machine, Object *action, int index, const Node *node) {
		const Variant now = without_kicks(node, [&] { return node->get(rotation_of(node)); });
		const Variant turn = wanted(action, node);
		const bool is_solid = !is_2d_node(node), is_mirrored = is_in_mirror(node);
		const Variant from = is_solid ? Variant(told_without_rolling(now)) : now;
		const auto turned = [&](const Variant &angle) -> Variant {
			return is_solid ? Variant((Vector3)angle + (Vector3)turn)
							: Variant((double)angle + (is_mirrored ? -(double)turn : (double)turn));
		};
		return {.from = from, .goal = goal_by_amount(machine, index, node, NodePath("rotation"), from, turned)};
	}

	static SCGradualChange turn_to(Object *action, const Node *node) {
		const Variant now = node->get(rotation_of(node));
		const Variant goal = wanted(action, node);
		const bool at_once = duration_of(action) == 0;
		const bool in_steps = goes_in_steps(action);
		if (is_2d_node(node)) {
			const Node2D *flat = Object::cast_to<Node2D>(node);
			const double from = flat ? facing_angle_2d(flat) : (double)now;
			return {.from = from, .goal = at_once ? goal : Variant(from + short_way(from, goal, in_steps))};
		}
		const Vector3 told = now;
		const Vector3 otherwise = told_otherwise(told);
		const Vector3 way = short_way(told, (Vector3)goal, in_steps);
		const Vector3 other_way = short_way(otherwise, (Vector3)goal, in_steps);
		const bool is_nearer = other_way.length_squared() < way.length_squared();
		const Vector3 from = is_nearer ? otherwise : told;
		return {.from = from, .goal = at_once ? goal : Variant(from + (is_nearer ? other_way : way))};
	}
};

// ---- Scale To ----

struct ScaleTo final : SCGradualAction {
	using enum SCScaleToAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *node = placed_node(machine, action);
		const auto refuse = [&](int which) {
			action->call(SC_NAME("_warn_scale"), machine, index, which, node);
			machine->finish(index);
		};
		if (!has_place(node)) {
			return refuse(NO_SIZE);
		}
		if (Object::cast_to<RigidBody2D>(node)) {
			return refuse(RIGID);
		}
		if (is_without_value(machine, action, SC_NAME("to"))) {
			machine->finish(index);
			return;
		}
		const Vector3 from = without_kicks(node, [&] { return to_vector3(node->get(SC_NAME("scale"))); });
		Vector3 goal = to_vector3(spread_number(Variant::VECTOR3, SC_SETTING(action, to)));
		if (is_2d_node(node)) {
			goal.z = 1;
		}
		if (SC_SETTING(action, relative)) {
			const Vector3 times = goal;
			const bool divides = SC_SETTING(action, the_other_way);
			if (divides &&
					(Math::is_zero_approx(times.x) || Math::is_zero_approx(times.y) || Math::is_zero_approx(times.z))) {
				return refuse(DIVIDED_BY_ZERO);
			}
			goal = goal_by_amount(machine, index, node, NodePath("scale"), from, [&](const Variant &size) -> Variant {
				return divides ? (Vector3)size / times : (Vector3)size * times;
			});
		}
		pivot_to_middle(node);
		const auto seen = [turned = is_turned_by_its_width(node)](const Vector3 &size) {
			return turned ? Vector3(std::abs(size.x), size.y, size.z) : size;
		};
		set_out(machine, action, index, node,
				{.from = seen(from),
						.goal = seen(goal),
						.smooth = SC_SETTING(action, smooth),
						.bodies_in_physics = true});
	}

	void put(Node *node, const Variant &size, const Dictionary &memory) const override {
		if (is_2d_node(node)) {
			Vector2 scale = to_vector2(size);
			if (is_turned_by_its_width(node)) {
				// Whoever looks left goes on doing so.
				scale.x = std::copysign(scale.x, Vector2(node->get(SC_NAME("scale"))).x);
			}
			node->set(SC_NAME("scale"), scale);
			return;
		}
		Vector3 scale = size;
		for (float *side : {&scale.x, &scale.y, &scale.z}) {
			*side = *side == 0 ? SMALLEST_SCALE : *side;
		}
		node->set(SC_NAME("scale"), scale);
	}
};

} // namespace

SC_NATIVES(goals) {
	register_native_action<MoveTo>("move_to");
	register_native_action<RotateTo>("rotate_to");
	register_native_action<ScaleTo>("scale_to");
}
