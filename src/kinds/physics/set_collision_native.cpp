// What Set Collision does while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/physics/set_collision.h"
#include "world/collision_shapes.h"
#include "world/passing.h"

namespace {

struct SetCollision final : SCNativeAction {
	using enum SCSetCollisionAction::Change;
	using enum SCSetCollisionAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		const int change = SC_SETTING(action, change);
		const double for_seconds = SC_SETTING(action, for_seconds);
		int problem = -1;
		if (!node) {
			problem = NO_NODE;
		} else if (change == DISABLE || change == ENABLE) {
			problem = switch_shapes(machine, shapes_of(node), change == DISABLE, for_seconds) ? -1 : NO_SHAPE;
		} else {
			const int64_t layers = SC_SETTING(action, layers);
			problem = change_layers(machine, bodies_of(node), change, layers, for_seconds) ? -1 : NO_BODY;
		}
		if (problem >= 0) {
			action->call(SC_NAME("_warn_set_collision"), machine, index, problem, node);
		}
		machine->finish(index);
	}

private:
	/// False when there are none.
	static bool switch_shapes(
			const SCMachineBase *machine, const TypedArray<Node> &shapes, bool disable, double for_seconds) {
		if (disable) {
			wake_what_rests_on(shapes);
		}
		for (int64_t i = 0; i < shapes.size(); i++) {
			change_for_a_time(machine, for_seconds, shapes[i], SC_NAME("disabled"), becomes(disable));
		}
		return !shapes.is_empty();
	}

	static bool change_layers(const SCMachineBase *machine, const TypedArray<Node> &bodies, int change, int64_t layers,
			double for_seconds) {
		const bool adds = change == ADD_COLLISION_LAYER || change == ADD_COLLISION_MASK;
		const bool is_layer = change == ADD_COLLISION_LAYER || change == REMOVE_COLLISION_LAYER;
		const StringName &property = is_layer ? SC_NAME("collision_layer") : SC_NAME("collision_mask");
		const SCMake make = [=](const Variant &now) { return adds ? (int64_t)now | layers : (int64_t)now & ~layers; };
		for (int64_t i = 0; i < bodies.size(); i++) {
			change_for_a_time(machine, for_seconds, bodies[i], property, make, (uint64_t)layers);
		}
		return !bodies.is_empty();
	}
};

} // namespace

SC_NATIVES(set_collision) { register_native_action<SetCollision>("collision"); }
