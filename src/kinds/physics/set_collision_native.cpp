// What Set Collision does while a machine runs.
#include "kinds/lasting_changes.h"
#include "kinds/physics/set_collision.h"
#include "kinds/shapes.h"
#include "world/collision_shapes.h"

namespace {

/// Switches a collision shape again once its time is up.
class ShapeBack final : public SCCallable {
	const bool disabled;

	void run(Object *owner, const Variant **arguments, int argument_count) const override {
		owner->set_deferred(SC_NAME("disabled"), disabled);
	}

public:
	ShapeBack(const Object *shape, bool disabled) : SCCallable(shape, "Set Collision"), disabled(disabled) {}
};

/// Turns the bits that a change turned, and no others: those that were so already may be somebody else's, to put back in
/// their own time.
class LayersBack final : public SCCallable {
	const StringName property;
	const int64_t turned;
	const bool were_added;

	void run(Object *owner, const Variant **arguments, int argument_count) const override {
		const int64_t now = owner->get(property);
		owner->set(property, were_added ? now & ~turned : now | turned);
	}

public:
	LayersBack(const Object *body, const StringName &property, int64_t turned, bool were_added) :
			SCCallable(body, "Set Collision"), property(property), turned(turned), were_added(were_added) {}
};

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
		Array switched;
		for (int64_t i = 0; i < shapes.size(); i++) {
			Object *shape = shapes[i];
			if (shape->get(SC_NAME("disabled")).booleanize() != disable) {
				switched.push_back(shape);
			}
			if (for_seconds <= 0) {
				note_lasting_change(shape, SC_NAME("disabled"));
			}
			// This lands when the frame ends. An earlier action of this frame may have asked for the opposite, which
			// doesn't show yet.
			shape->set_deferred(SC_NAME("disabled"), disable);
		}
		if (disable) {
			wake_what_rests_on(switched);
		}
		for (int64_t i = 0; for_seconds > 0 && i < switched.size(); i++) {
			call_after(machine, for_seconds, Callable(memnew(ShapeBack(switched[i], !disable))));
		}
		return !shapes.is_empty();
	}

	static bool change_layers(const SCMachineBase *machine, const TypedArray<Node> &bodies, int change, int64_t layers,
			double for_seconds) {
		const bool adds = change == ADD_COLLISION_LAYER || change == ADD_COLLISION_MASK;
		const bool is_layer = change == ADD_COLLISION_LAYER || change == REMOVE_COLLISION_LAYER;
		const StringName &property = is_layer ? SC_NAME("collision_layer") : SC_NAME("collision_mask");
		for (int64_t i = 0; i < bodies.size(); i++) {
			Object *body = bodies[i];
			const int64_t before = body->get(property), after = adds ? before | layers : before & ~layers;
			if (for_seconds <= 0) {
				note_lasting_change(body, property);
			}
			body->set(property, after);
			if (for_seconds > 0 && after != before) {
				call_after(machine, for_seconds, Callable(memnew(LayersBack(body, property, before ^ after, adds))));
			}
		}
		return !bodies.is_empty();
	}
};

} // namespace

SC_NATIVES(set_collision) { register_native_action<SetCollision>("collision"); }
