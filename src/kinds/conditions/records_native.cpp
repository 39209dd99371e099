// How the condition about a Data record is answered while a machine runs.
#include "common/addon_script.h"
#include "kinds/action_shapes.h"
#include "kinds/conditions/records.h"

namespace {

SCAddonScript record_script("data.gd");
SCAddonScript data_node_script("data_node.gd");

/// The node itself, or the first Data node right below it.
Node *data_node_of(Node *node) {
	if (!node || data_node_script.is_script_of(node)) {
		return node;
	}
	for (int i = 0; i < node->get_child_count(); i++) {
		if (Node *child = node->get_child(i); data_node_script.is_script_of(child)) {
			return child;
		}
	}
	return nullptr;
}

/// The record that the settings mean; warn is told what is missing otherwise.
template <typename F>
Object *find_record(SCMachineBase *machine, Object *condition, F &&warn) {
	const int64_t from = SC_SETTING(condition, from);
	if (from == (int64_t)SCDataFrom::A_DATA_FILE) {
		Object *data = live_object(SC_SETTING(condition, data));
		return data ? data : warn(SCDataCondition::NO_DATA, Variant());
	}
	if (from == (int64_t)SCDataFrom::A_VARIABLE) {
		const StringName variable = SC_SETTING(condition, data_variable);
		if (variable.is_empty()) {
			return warn(SCDataCondition::NO_VARIABLE, Variant());
		}
		const Variant held = machine->get_value(variable);
		Object *data = live_object(held);
		return record_script.is_script_of(data) ? data : warn(SCDataCondition::NOT_A_RECORD, held);
	}
	Node *node = node_for_path(machine, SC_SETTING(condition, node_path));
	Object *data = data_node_of(node);
	return data ? data : warn(SCDataCondition::NO_DATA_NODE, node);
}

bool check_data(SCMachineBase *machine, Object *condition) {
	const auto warn = [&](SCDataCondition::Problem which, const Variant &about) {
		warn_condition_once(machine, condition, SC_NAME("_warn_data"), which, about);
		return nullptr;
	};
	const String field = SC_SETTING(condition, field);
	const int64_t test = SC_SETTING(condition, test);
	const Variant value = SC_SETTING(condition, value);
	Object *record = find_record(machine, condition, warn);
	if (!record) {
		return false;
	}
	if (field.is_empty() || !record->call(SC_NAME("has_field"), field).booleanize()) {
		field.is_empty() ? warn(SCDataCondition::NO_FIELD, Variant()) : warn(SCDataCondition::NO_SUCH_FIELD, record);
		return false;
	}
	return SCComparison::passes(record->call(SC_NAME("get_field"), field), test, value);
}

} // namespace

SC_NATIVES(data_condition) { register_native_condition("SCDataCondition", &check_data); }
