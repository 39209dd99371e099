// What Reparent does while a machine runs.
//
// The move waits for the end of the frame when one of the two parents is busy with its children, as when a script asks
// the machine while its scene is still coming. Else it is done at once, also when the machine itself is moved: it hears what it
// is told right after that in the state to which this leads.
#include "kinds/action_shapes.h"
#include "kinds/node/reparent.h"
#include "sc_machine.h"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>

namespace {

/// The scene being played; without one, the top of the branch that the machine is in.
Node *played_scene(Node *machine) {
	if (!machine->is_inside_tree()) {
		return nullptr;
	}
	const SceneTree *tree = machine->get_tree();
	if (Node *scene = tree->get_current_scene()) {
		return scene;
	}
	Node *top = machine;
	while (top->get_parent() && top->get_parent() != tree->get_root()) {
		top = top->get_parent();
	}
	return top;
}

struct Reparent final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		const NodePath path = SC_SETTING(action, new_parent_path);
		Node *new_parent = path.is_empty() ? played_scene(machine) : machine_parent_at(machine, path);
		const bool keeps_place = SC_SETTING(action, keep_global_transform);
		const auto refuse = [&](int which, Node *parent = nullptr) {
			action->call(SC_NAME("_warn_reparent"), machine, index, which, node, parent);
		};

		if (!node) {
			refuse(SCReparentAction::NO_NODE);
		} else if (!new_parent) {
			refuse(SCReparentAction::NO_PARENT);
		} else if (is_top_of_scene(node)) {
			refuse(SCReparentAction::TOP_OF_THE_SCENE);
		} else if (is_at_or_under(new_parent, node)) {
			refuse(SCReparentAction::INSIDE_ITSELF, new_parent);
		} else if (node->get_parent() != new_parent) {
			move(machine, index, node, new_parent, keeps_place);
			return;
		}
		machine->finish(index);
	}

private:
	/// What comes after it finds the node under its new parent.
	static void move(SCMachineBase *machine, int index, Node *node, Node *new_parent, bool keeps_place) {
		if (!is_busy_with_children(node->get_parent()) && !is_busy_with_children(new_parent)) {
			SCMachine::move_node(node, new_parent, keeps_place);
			machine->finish(index);
			return;
		}
		SCMachine::move_node_later(node, new_parent, keeps_place);
		machine->late_finisher(index).call_deferred();
	}
};

} // namespace

SC_NATIVES(reparent) { register_native_action<Reparent>("reparent"); }
