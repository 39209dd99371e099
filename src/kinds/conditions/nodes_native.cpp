// How the conditions about a node's place in the scene tree are answered while a machine runs.
#include "kinds/conditions/nodes.h"
#include "kinds/node_classes.h"
#include "kinds/shapes.h"

namespace {

bool check_has_child_of_type(SCMachineBase *machine, Object *condition) {
	using enum SCHasChildOfTypeCondition::Problem;
	const auto warn = [&](int which) {
		warn_condition_once(machine, condition, SC_NAME("_warn_has_child_of_type"), which);
		return false;
	};
	Node *node = node_for_path(machine, SC_SETTING(condition, node_path));
	if (!node) {
		return warn(NO_NODE);
	}
	const StringName type = SC_SETTING(condition, type);
	const StringName kind = node_class_named(type);
	if (kind.is_empty() || !is_node_class(kind)) {
		return warn(String(type).strip_edges().is_empty() ? NO_TYPE : NO_SUCH_CLASS);
	}
	const TypedArray<Node> found = node->find_children("*", kind, SC_SETTING(condition, recursive), false);
	for (int64_t i = 0; i < found.size(); i++) {
		const Node *child = live_node(found[i]);
		if (child && !child->is_queued_for_deletion()) {
			return true;
		}
	}
	return false;
}

} // namespace

SC_NATIVES(nodes_asked) { register_native_condition("SCHasChildOfTypeCondition", &check_has_child_of_type); }
