// What Set Material does while a machine runs.
#include "common/helper_of.h"
#include "common/ids.h"
#include "kinds/effects/set_material.h"
#include "kinds/effects/swapped_look.h"
#include "kinds/shapes.h"

#include <vector>

namespace {

using K = SCSetMaterialAction;

class PutBackLater final : public SCCallable {
	static inline int64_t last_swap = 0;

	/// Whoever swapped may be gone by then, with the only machine that used the action.
	const Ref<RefCounted> kept_action;
	const int64_t swap = ++last_swap;
	std::vector<uint64_t> nodes;

	void run(Object *owner, const Variant **arguments, int argument_count) const override {
		for (const uint64_t id : nodes) {
			Node *node = node_of(id);
			if (node && is_in_timed_swap(node, swap)) {
				put_back_look(node);
			}
		}
	}

public:
	PutBackLater(Object *action, const std::vector<Node *> &swapped) :
			SCCallable(action, "Set Material: put back"), kept_action(Object::cast_to<RefCounted>(action)) {
		for (Node *node : swapped) {
			set_timed_swap(node, swap);
			nodes.push_back(node->get_instance_id());
		}
	}
};

struct SetMaterial final : SCNativeAction {
	using enum K::Mode;
	using enum K::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		const TypedArray<Node> drawn = K::drawn_under(node, SC_SETTING(action, include_children));
		if (drawn.is_empty()) {
			action->call(SC_NAME("_warn_material"), machine, index, (int)NOTHING_DRAWN, node, Variant(), false);
		} else if ((int)SC_SETTING(action, mode) == PUT_BACK) {
			for (const Variant &each : drawn) {
				put_back_look(live_node(each));
			}
		} else {
			set(machine, action, index, node, drawn);
		}
		machine->finish(index);
	}

private:
	static void set(SCMachineBase *machine, Object *action, int index, Node *node, const TypedArray<Node> &drawn) {
		const Ref<Material> look = Object::cast_to<Material>(live_object(SC_SETTING(action, material)));
		const double seconds = SC_SETTING(action, for_seconds);
		if (look.is_null()) {
			action->call(SC_NAME("_warn_material"), machine, index, (int)NO_MATERIAL, node, Variant(), false);
			return;
		}
		std::vector<Node *> fitting;
		for (const Variant &each : drawn) {
			if (K::fits(live_node(each), look)) {
				fitting.push_back(live_node(each));
			}
		}
		if (fitting.empty()) {
			action->call(SC_NAME("_warn_material"), machine, index, (int)DOES_NOT_FIT, node, drawn[0], K::is_3d(look));
			return;
		}
		for (Node *each : fitting) {
			swap_look(each, look);
		}
		if (seconds > 0) {
			call_after(machine, seconds, Callable(memnew(PutBackLater(action, fitting))), runs_through_pause(machine));
		}
	}
};

} // namespace

SC_NATIVES(set_material) {
	register_native_action<SetMaterial>("set_material");
	register_native_helper("set_material_fits", &helper_of<&K::fits>);
	register_native_helper("set_material_drawn_under", &helper_of<&K::drawn_under>);
}
