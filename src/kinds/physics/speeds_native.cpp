// What Set Velocity and Get Velocity do while a machine runs.
#include "common/twins.h"
#include "kinds/action_shapes.h"
#include "kinds/physics/speeds.h"
#include "world/facing.h"
#include "world/in_the_game.h"
#include "world/velocity.h"

namespace {

/// One outside of the tree has no directions of its own and counts as missing.
Node *body_of(SCMachineBase *machine, Object *action) {
	Node *node = node_for_path(machine, SC_SETTING(action, node_path));
	return node && node->is_inside_tree() ? node : nullptr;
}

struct SetVelocity final : SCRepeatingAction {
	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		Node *body = body_of(machine, action);
		const Variant now = velocity_of(body);
		if (now.get_type() == Variant::NIL) {
			if (is_new_problem(machine, index, 0)) {
				action->call(SC_NAME("_warn_set_velocity"), machine, index, body);
			}
			return;
		}
		if (SC_SETTING(action, local_space).booleanize()) {
			turn_as_sent(body);
		}
		with_twin<Node2D, Node3D>(body, [&](auto *node) { set_velocity_of(body, changed(action, node, now)); });
	}

private:
	template <typename N>
	static Variant changed(Object *action, const N *node, const Variant &now) {
		using V = decltype(node->get_global_position());
		V wanted = (Variant)to_vector3(SC_SETTING(action, velocity)), speed = now;
		if (SC_SETTING(action, local_space).booleanize()) {
			wanted = push_from(node, wanted);
		}
		if (SC_SETTING(action, set_x).booleanize()) {
			speed.x = wanted.x;
		}
		if (SC_SETTING(action, set_y).booleanize()) {
			speed.y = wanted.y;
		}
		if constexpr (std::is_same_v<V, Vector3>) {
			if (SC_SETTING(action, set_z).booleanize()) {
				speed.z = wanted.z;
			}
		}
		return speed;
	}
};

struct GetVelocity final : SCRepeatingAction {
	using enum SCGetVelocityAction::Problem;

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		Node *body = body_of(machine, action);
		const StringName store_in = SC_SETTING(action, store_in), store_speed_in = SC_SETTING(action, store_speed_in);
		Variant velocity = velocity_of(body);
		if (velocity.get_type() == Variant::NIL) {
			warn(machine, action, index, NO_BODY, body);
		} else if (store_in.is_empty() && store_speed_in.is_empty()) {
			warn(machine, action, index, NO_VARIABLE, body);
		} else {
			if (SC_SETTING(action, local_space).booleanize()) {
				with_twin<Node2D, Node3D>(body, [&](const auto *node) { velocity = speed_seen_from(node, velocity); });
			}
			// The engine keeps the speed of a body that is out of the world, until it is back.
			if (is_switched_off(body)) {
				velocity = velocity.get_type() == Variant::VECTOR2 ? Variant(Vector2()) : Variant(Vector3());
			}
			store(machine, store_in, velocity);
			store(machine, store_speed_in, (double)to_vector3(velocity).length());
		}
	}

private:
	static void warn(SCMachineBase *machine, Object *action, int index, int which, Node *body) {
		warn_action_once(machine, action, index, SC_NAME("_warn_velocity"), which, body);
	}
};

} // namespace

SC_NATIVES(speeds) {
	register_native_action<SetVelocity>("set_velocity");
	register_native_action<GetVelocity>("get_velocity");
}
