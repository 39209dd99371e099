// How the conditions about a node are answered while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/conditions/nodes.h"
#include "kinds/node_classes.h"
#include "kinds/property_text.h"
#include "world/in_the_game.h"

namespace {

// ---- Node ----

bool check_node(SCMachineBase *machine, Object *condition) {
	const StringName variable = SC_SETTING(condition, node_variable);
	const Node *node = variable.is_empty() ? node_for_path(machine, SC_SETTING(condition, node_path))
										   : live_node(machine->get_value(variable, Variant()));
	if (!node) {
		return false;
	}
	switch ((int64_t)SC_SETTING(condition, test)) {
		case SCNodeCondition::IN_GROUP: return node->is_in_group(SC_SETTING(condition, group));
		case SCNodeCondition::IS_VISIBLE: return is_visible(node);
		default: return true;
	}
}

// ---- Is Child Of and Has Child Of Type ----

bool check_is_child_of(SCMachineBase *machine, Object *condition) {
	using enum SCIsChildOfCondition::Problem;
	const auto warn = [&](int which) {
		warn_condition_once(machine, condition, SC_NAME("_warn_is_child_of"), which);
		return false;
	};
	const NodePath parent_path = SC_SETTING(condition, parent_path);
	if (parent_path.is_empty()) {
		return warn(NO_PARENT_PICKED);
	}
	Node *node = node_for_path(machine, SC_SETTING(condition, node_path));
	const Node *parent = machine_parent_at(machine, parent_path);
	if (!node || !parent) {
		return warn(node ? NO_PARENT : NO_NODE);
	}
	return (bool)SC_SETTING(condition, recursive) ? parent->is_ancestor_of(node) : node->get_parent() == parent;
}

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
		if (child && !is_going(child, node)) {
			return true;
		}
	}
	return false;
}

// ---- Property ----

/// Whether the node has the property, though it holds nothing now. The engine makes its list anew at each question, so the
/// last answer is kept.
bool has_property(const Node *node, const StringName &name, Dictionary memory) {
	const Variant about = Array::make(node->get_instance_id(), node->get_script(), name);
	if (memory.get(SC_NAME("listed_for"), Variant()) != about) {
		bool is_listed = false;
		const TypedArray<Dictionary> properties = node->get_property_list();
		for (int64_t i = 0; i < properties.size() && !is_listed; i++) {
			is_listed = StringName(Dictionary(properties[i])["name"]) == name;
		}
		memory[SC_NAME("listed_for")] = about;
		memory[SC_NAME("listed")] = is_listed;
	}
	return memory[SC_NAME("listed")];
}

bool check_property(SCMachineBase *machine, Object *condition) {
	using enum SCPropertyCondition::Test;
	using enum SCPropertyCondition::Problem;
	Node *node = node_for_path(machine, SC_SETTING(condition, node_path));
	const auto warn = [&](int which) {
		warn_condition_once(machine, condition, SC_NAME("_warn_property"), which, node);
		return false;
	};
	if (!node) {
		return warn(NO_NODE);
	}
	const SCPropertyText &property = property_written(SC_SETTING(condition, property));
	const Variant held = read_property(node, property);
	if (held.get_type() == Variant::CALLABLE) {
		return warn(IS_A_METHOD);
	}
	if (is_null_or_freed(held) &&
			(property.name.is_empty() || !has_property(node, property.name, machine->condition_slot()))) {
		return warn(NO_SUCH_PROPERTY);
	}
	switch ((int64_t)SC_SETTING(condition, test)) {
		case EQUALS: return values_equal(held, SC_SETTING(condition, value));
		case NOT_EQUALS: return !values_equal(held, SC_SETTING(condition, value));
		case GREATER: return as_number(held) > as_number(SC_SETTING(condition, value));
		case LESS: return as_number(held) < as_number(SC_SETTING(condition, value));
		case IS_TRUE: return is_truthy(held);
		default: return !is_truthy(held);
	}
}

} // namespace

SC_NATIVES(nodes_asked) {
	register_native_condition("SCNodeCondition", &check_node);
	register_native_condition("SCIsChildOfCondition", &check_is_child_of);
	register_native_condition("SCHasChildOfTypeCondition", &check_has_child_of_type);
	register_native_condition("SCPropertyCondition", &check_property);
}
