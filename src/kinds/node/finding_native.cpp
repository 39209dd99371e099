// What the kinds that find nodes do while a machine runs.
//
// Whoever watches a variable runs as soon as it is written. So all settings are read before the first one is.
#include "kinds/action_shapes.h"
#include "kinds/node/children.h"
#include "kinds/node/finding.h"
#include "world/in_the_game.h"
#include "world/new_nodes.h"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>

namespace {

struct FindChild final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		const String name = String(SC_SETTING(action, node_name)).strip_edges();
		if (name.is_empty()) {
			action->call(SC_NAME("_warn_find"), machine, index);
		}
		Node *found = find(machine, name, SC_SETTING(action, where));
		const StringName event = found ? SC_SETTING(action, found_event) : SC_SETTING(action, not_found_event);
		store(machine, SC_SETTING(action, store_in), found ? Variant(found) : Variant());
		send_at_last(machine, event);
		machine->finish(index);
	}

private:
	static Node *find(SCMachineBase *machine, const String &name, int64_t where) {
		if (name.is_empty() || !machine->is_inside_tree()) {
			return nullptr;
		}
		if (where != SCFindChildAction::THE_WHOLE_SCENE) {
			const Node *target = machine_target(machine);
			return find_under(target ? target : machine, name);
		}
		Node *scene = scene_with(machine);
		scene = scene ? scene : machine->get_tree()->get_root();
		return scene->get_name() == name ? scene : find_under(scene, name);
	}

	/// The first that fits and that isn't removed at the end of this frame.
	static Node *find_under(const Node *node, const String &name) {
		for (const Variant &each : Array(node->find_children(name, "", true, false))) {
			if (Node *found = live_node(each); found && !is_going(found, node)) {
				return found;
			}
		}
		return nullptr;
	}
};

struct GetParent final : SCReadingAction {
	using enum SCGetParentAction::Problem;

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const auto warn = [&](int which, const Variant &now = Variant()) {
			action->call(SC_NAME("_warn_parent"), machine, index, which, now);
		};
		const StringName store_in = SC_SETTING(action, store_in);
		if (store_in.is_empty()) {
			return warn(NOWHERE_TO_STORE);
		}
		const Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		if (!node) {
			return warn(NO_NODE);
		}
		store_fitted(machine, store_in, node->get_parent(), [&](const Variant &now) { warn(DOES_NOT_FIT, now); });
	}
};

struct GetChildren final : SCReadingAction {
	using enum SCGetChildrenAction::Problem;

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const auto warn = [&](int which, Node *node = nullptr, int64_t count = 0,
								  const StringName &variable = StringName(), const Variant &now = Variant(),
								  const Variant &value = Variant()) {
			action->call(SC_NAME("_warn_children"), machine, index, which, node, count, variable, now, value);
		};
		const auto keep = [&](const StringName &variable, const Variant &value) {
			store_fitted(machine, variable, value,
					[&](const Variant &now) { warn(DOES_NOT_FIT, nullptr, 0, variable, now, value); });
		};
		const StringName store_in = SC_SETTING(action, store_in);
		const StringName store_child_in = SC_SETTING(action, store_child_in);
		const StringName store_count_in = SC_SETTING(action, store_count_in);
		if (store_in.is_empty() && store_child_in.is_empty() && store_count_in.is_empty()) {
			return warn(NOWHERE_TO_STORE);
		}
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		if (!node) {
			return warn(NO_NODE);
		}
		const Array children = children_without_machines(node);
		const int64_t count = children.size();
		const int64_t place = SC_SETTING(action, index);
		const bool is_there = -count <= place && place < count;
		const Variant child = is_there ? children[place < 0 ? place + count : place] : Variant();
		if (!store_child_in.is_empty() && !is_there) {
			warn(NO_SUCH_CHILD, node, count, store_child_in);
		}

		keep(store_in, children);
		if (is_there) {
			keep(store_child_in, live_node(child));
		} else {
			store(machine, store_child_in, Variant());
		}
		keep(store_count_in, count);
	}
};

} // namespace

SC_NATIVES(finding) {
	register_native_action<FindChild>("find_child");
	register_native_action<GetParent>("get_parent");
	register_native_action<GetChildren>("get_children");
}
