// Places: whether there is one at all, since a variable can be empty.
#pragma once

#include "common/nodes.h"
#include "common/setting_reader.h"
#include "sc_machine_base.h"

using namespace godot;

/// Whether the setting is read from a variable that gives it nothing to go by: one that is empty, or whose node is gone or has
/// no place. What was typed in stands in the setting then, which is nobody's wish.
inline bool is_without_value(SCMachineBase *machine, const Object *action, const StringName &setting) {
	const StringName variable = Dictionary(SC_SETTING(action, from_variables)).get(setting, StringName());
	if (variable.is_empty() || !machine->has_value(variable)) {
		return false;
	}
	const Variant held = machine->get_value(variable);
	const Node *node = live_node(held);
	return is_null_or_freed(held) || (node && !(has_place(node) && node->is_inside_tree()));
}
