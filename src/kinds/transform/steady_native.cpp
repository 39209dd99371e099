// What Rotate and Translate do while a machine runs.
#include "common/addon_script.h"
#include "common/helper_of.h"
#include "common/ids.h"
#include "common/own_memory.h"
#include "common/tween_step.h"
#include "common/twins.h"
#include "kinds/shapes.h"
#include "kinds/steering.h"
#include "kinds/transform/steady.h"
#include "world/angles.h"
#include "world/facing.h"
#include "world/given.h"

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/method_tweener.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/core/math.hpp>

#include <optional>

namespace {

/// Whether the action's updates do the work, since its settings can change or it goes in steps.
bool works_by_updates(Object *action) {
	return reads_variables(action) || (double)SC_SETTING(action, update_interval) > 0;
}

// ---- Rotate ----

/// Degrees per second.
struct Rates {
	double flat;
	Vector3 deep;

	explicit Rates(Object *action) :
			flat(finite_or_zero(SC_SETTING(action, degrees_per_second))),
			deep(finite_or_zero(SC_SETTING(action, tip_per_second)),
					finite_or_zero(SC_SETTING(action, turn_per_second)),
					finite_or_zero(SC_SETTING(action, roll_per_second))) {}

	bool can_turn(const Node *node) const {
		return is_2d_node(node) ? !Math::is_zero_approx(flat) : !deep.is_zero_approx();
	}
};

struct Turned {
	/// What a 3D node was given last.
	std::optional<Vector3> angles;

	static void each(auto &&field) { field(SC_NAME("angles"), &Turned::angles); }
};

/// A 3D node goes on from the angles that it was given last, while it still stands in them. It may call them otherwise by
/// now.
void turn_on(Node *node, const Rates &rates, double seconds, std::optional<Vector3> &r_angles) {
	const SCAsGiven given(node);
	const double share = Math::deg_to_rad(seconds);
	if (Node2D *flat = Object::cast_to<Node2D>(node)) {
		flat->set_rotation(flat->get_rotation() + rates.flat * share);
	} else if (Control *control = Object::cast_to<Control>(node)) {
		control->set_rotation(control->get_rotation() + rates.flat * share);
	} else if (Node3D *deep = Object::cast_to<Node3D>(node)) {
		if (!r_angles || !stands_in(deep, *r_angles)) {
			r_angles = told_without_rolling(deep->get_rotation(), deep->get_rotation_order());
		}
		*r_angles += rates.deep * (float)share;
		deep->set_rotation(*r_angles);
	}
}

/// What an endless tween calls. It ends with the node.
class Spin final : public SCTweenStep {
	const uint64_t node;
	const uint64_t tween;
	const Rates rates;
	mutable std::optional<Vector3> angles;
	mutable double turned_until = 0;

	/// Goes by the tween's time: the values that it leads through are rounded, and come to their end twice.
	void step(Object *owner, const Variant &value) const override {
		Tween *endless = static_cast<Tween *>(ObjectDB::get_instance(tween));
		Node *turning = node_of(node);
		if (!endless || !turning) {
			return endless ? endless->kill() : void();
		}
		const double now = endless->get_total_elapsed_time();
		turn_on(turning, rates, now - turned_until, angles);
		turned_until = now;
	}

public:
	Spin(const SCMachineBase *machine, const Node *node, const Ref<Tween> &tween, const Rates &rates) :
			SCTweenStep(machine, "Rotate: turn on"), node(node->get_instance_id()), tween(tween->get_instance_id()),
			rates(rates) {}
};

struct KeepTurning final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		const Rates rates(action);
		if (!has_place(node)) {
			action->call(SC_NAME("_warn_turn"), machine, index, node);
		} else if (!works_by_updates(action) && rates.can_turn(node)) {
			const Ref<Tween> tween = machine->create_tween();
			const Callable spin(memnew(Spin(machine, node, tween, rates)));
			tween->set_loops(0);
			tween->tween_method(spin, 0.0, 1.0, 1.0);
			machine->keep_tween(index, tween);
		}
		machine->finish(index);
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		if (Node *node = node_for_path(machine, SC_SETTING(action, node_path))) {
			turn_on(node, Rates(action), delta, machine->memory<Turned>(index).angles);
		}
	}
};

// ---- Translate ----

SCAddonScript movers("tallowmere_movers.gd");

template <typename N, typename V>
void shift(N *node, const V &way) {
	const SCAsGiven given(node);
	node->set_global_position(node->get_global_position() + way);
}
/// For the movers.
bool shift_node(Node *node, const Variant &way) {
	return with_twin<Node2D, Node3D>(node, [&](auto *placed) {
		const decltype(placed->get_global_position()) own = way;
		shift(placed, own);
	});
}

struct KeepMoving final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		if (!has_place(node)) {
			action->call(SC_NAME("_warn_move"), machine, index, node);
		} else if (!works_by_updates(action)) {
			const bool forward = (int64_t)SC_SETTING(action, way) == SCTranslateAction::FORWARD;
			const double speed = SC_SETTING(action, speed);
			machine->slot(index)[SC_NAME("mover")] =
					movers.call(SC_NAME("add"), machine, node, speed, forward, SC_SETTING(action, direction));
			machine->goes_on_with_state(index);
		}
		machine->finish(index);
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		if (!node || !node->is_inside_tree()) {
			return;
		}
		const bool forward = (int64_t)SC_SETTING(action, way) == SCTranslateAction::FORWARD;
		const Variant direction = SC_SETTING(action, direction);
		const float speed = (float)finite_or_zero(SC_SETTING(action, speed));
		if (Control *control = Object::cast_to<Control>(node)) {
			const Vector2 velocity = direction_of(to_vector2(direction)) * speed;
			control->set_position(control->get_position() + velocity * (float)delta);
		} else if (Node2D *flat = Object::cast_to<Node2D>(node)) {
			const Vector2 way =
					forward ? Vector2(1, 0).rotated((float)marked_facing_angle_2d(flat)) : to_vector2(direction);
			go<RigidBody2D, CharacterBody2D>(machine, flat, direction_of(way) * speed, delta);
		} else if (Node3D *deep = Object::cast_to<Node3D>(node)) {
			const Vector3 way = forward ? -deep->get_global_basis().get_column(2) : to_vector3(direction);
			go<RigidBody3D, CharacterBody3D>(machine, deep, direction_of(way) * speed, delta);
		}
	}

	void exit(SCMachineBase *machine, Object *action, int index) override {
		Dictionary memory = machine->slot(index);
		const Variant mover = memory.get(SC_NAME("mover"), Variant());
		memory.erase(SC_NAME("mover"));
		if (mover.get_type() != Variant::NIL) {
			movers.call(SC_NAME("remove"), (int64_t)mover);
		}
	}

private:
	/// Physics bodies are given the speed and left to their own collisions.
	template <typename Rigid, typename Character, typename N, typename V>
	static void go(SCMachineBase *machine, N *node, const V &velocity, double delta) {
		if (Rigid *rigid = Object::cast_to<Rigid>(node)) {
			rigid->set_linear_velocity(velocity);
		} else if (Character *character = Object::cast_to<Character>(node)) {
			character->set_velocity(velocity);
			machine->move_character(character, false, 0, delta);
		} else {
			shift(node, velocity * (float)delta);
		}
	}
};

} // namespace

SC_NATIVES(steady) {
	register_native_action<KeepTurning>("keep_turning");
	register_native_action<KeepMoving>("keep_moving");
	register_native_helper("shift_node", &helper_of<&shift_node>);
}
