// What Add Node does while a machine runs, and what scripts can ask about the kinds of node.
#include "common/helper_of.h"
#include "kinds/action_shapes.h"
#include "kinds/node/add_node.h"
#include "kinds/node_classes.h"
#include "world/origins.h"

namespace {

struct AddNode final : SCNativeAction {
	using enum SCAddNodeAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		add(machine, action, index);
		machine->finish(index);
	}

private:
	static void add(SCMachineBase *machine, Object *action, int index) {
		const StringName type = SC_SETTING(action, type);
		const String name = String(SC_SETTING(action, node_name)).strip_edges();
		const StringName store_in = SC_SETTING(action, store_in);
		const auto warn = [&](int which, const StringName &kind = StringName()) {
			action->call(SC_NAME("_warn_add"), machine, index, which, kind);
		};
		if (String(type).strip_edges().is_empty()) {
			return warn(NO_TYPE);
		}
		const Variant parent = node_for_path(machine, SC_SETTING(action, parent_path));
		if (!live_node(parent)) {
			return warn(NO_PARENT);
		}
		const StringName kind = node_class_named(type);
		if (kind.is_empty()) {
			return warn(NO_SUCH_CLASS);
		}
		Node *made = can_make_node(kind) ? new_node(kind) : nullptr;
		if (!made) {
			return warn(CANNOT_MAKE, kind);
		}
		// A script that was made has run already.
		if (!live_node(parent)) {
			memdelete(made);
			return warn(NO_PARENT);
		}
		if (!name.is_empty()) {
			made->set_name(name);
		}
		note_made_of(made, kind);
		store(machine, store_in, add_child_when_free(live_node(parent), made, true));
	}
};

/// For a scene that comes back. Players may have changed what it says.
Node *make_again(const StringName &kind) {
	Node *made = can_make_node(kind) ? new_node(kind) : nullptr;
	if (made) {
		note_made_of(made, kind);
	}
	return made;
}

} // namespace

SC_NATIVES(add_node) {
	register_native_action<AddNode>("add_node");
	register_native_helper("add_node_class_named", &helper_of<&node_class_named>);
	register_native_helper("add_node_is_a_node", &helper_of<&is_node_class>);
	register_native_helper("add_node_can_make", &helper_of<&can_make_node>);
	register_native_helper("add_node_make", &helper_of<&make_again>);
	register_native_helper("add_node_in_games", &helper_of<&is_in_games>);
}
