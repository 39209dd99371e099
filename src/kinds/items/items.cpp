// See the header.
#include "kinds/items/items.h"

#include "common/name_map.h"
#include "common/names.h"
#include "common/nodes.h"
#include "common/setting_reader.h"
#include "common/values.h"
#include "sc_action.h"
#include "sc_machine.h"

#include <algorithm>

SCAddonScript &bag_script() {
	static SCAddonScript script("bag.gd");
	return script;
}
SCAddonScript &items_script() {
	static SCAddonScript script("tallowmere_items.gd");
	return script;
}
SCAddonScript &stats_script() {
	static SCAddonScript script("tallowmere_stats.gd");
	return script;
}

/// Under which name the add-on keeps the changes of a number.
static const StringName &record_of(const StringName &p_number) {
	static SCNameTable<StringName> &known = *new SCNameTable<StringName>();
	StringName &record = known[p_number];
	if (record.is_empty()) {
		record = "tallowmere_stat " + String(p_number);
	}
	return record;
}

static bool has_changes(SCMachineBase *p_machine, const StringName &p_number) {
	const StringName &record = record_of(p_number);
	const SCMachine *machine = Object::cast_to<SCMachine>(p_machine);
	const bool is_global = machine && machine->is_global_value(p_number);
	return !is_null_or_freed(is_global ? SCMachine::global_value(record) : p_machine->get_value(record));
}

/// Whether it is a number that shows more or less than it started as.
static bool is_changed_number(SCMachineBase *p_machine, const StringName &p_variable) {
	return has_changes(p_machine, p_variable) && is_number(p_machine->get_value(p_variable));
}

Variant value_beneath_changes(SCMachineBase *p_machine, const StringName &p_variable) {
	return is_changed_number(p_machine, p_variable) ? stats_script().call(SC_NAME("start_of"), p_machine, p_variable)
													: p_machine->get_value(p_variable);
}

void set_beneath_changes(SCMachineBase *p_machine, const StringName &p_variable, const Variant &p_value) {
	if (is_number(p_value) && is_changed_number(p_machine, p_variable)) {
		stats_script().call(SC_NAME("set_start"), p_machine, p_variable, p_value);
	} else {
		p_machine->set_value(p_variable, p_value);
	}
}

void keep_within(SCMachineBase *p_machine, const StringName &p_variable, double p_lowest, double p_highest) {
	const auto within = [&](double number) { return std::min(p_highest, std::max(p_lowest, number)); };
	const Variant held = p_machine->get_value(p_variable);
	const double number = as_number(held);
	if (is_changed_number(p_machine, p_variable)) {
		const double start = value_beneath_changes(p_machine, p_variable);
		if (within(number) != number || within(start) != start) {
			stats_script().call(SC_NAME("keep_within"), p_machine, p_variable, p_lowest, p_highest);
		}
		return;
	}
	// A number in range stays as it is, since a very large int would lose digits on the way.
	if (within(number) != number || !is_number(held)) {
		p_machine->set_value(p_variable, number_for_variable(p_machine, p_variable, within(number)));
	}
}

SCAddonScript &ground_loot_script() {
	static SCAddonScript script("ground_loot.gd");
	return script;
}

Object *inventory_on(Node *p_node, SCWhichInventory p_which) {
	return p_node ? live_object(bag_script().call(SC_NAME("on"), p_node, (int)p_which)) : nullptr;
}
Object *inventory_at(SCMachineBase *p_machine, const NodePath &p_path, SCWhichInventory p_which) {
	return inventory_on(node_for_path(p_machine, p_path), p_which);
}

SCMachineBase *machine_at_path(SCMachineBase *p_machine, const NodePath &p_path) {
	if (p_path.is_empty()) {
		return p_machine;
	}
	Node *node = machine_node_at(p_machine, p_path);
	SCMachineBase *machine = Object::cast_to<SCMachineBase>(node);
	return machine ? machine : SCMachine::machine_of(node);
}

Ref<Resource> item_of(SCMachineBase *p_machine, Object *p_action) {
	const StringName variable = SC_SETTING(p_action, item_variable);
	return variable.is_empty() ? Ref<Resource>(Object::cast_to<Resource>(live_object(SC_SETTING(p_action, item))))
							   : SCMachineAction::item_in(p_machine, variable);
}

int64_t how_many_of(SCMachineBase *p_machine, Object *p_action) {
	return whole_number(
			number_or_variable(p_machine, SC_SETTING(p_action, how_many), SC_SETTING(p_action, how_many_variable)));
}

Array new_item_list() {
	static SCAddonScript item_script("item.gd");
	Script *script = item_script.get();
	return script ? Array(Array(), Variant::OBJECT, SC_NAME("Resource"), script) : Array();
}

void take_item_list(Array &r_items, const Array &p_value) {
	if (p_value.is_same_typed(r_items)) {
		r_items = p_value;
	} else {
		r_items.assign(p_value);
	}
}

PackedFloat32Array rarity_weights(Object *p_action) {
	PackedFloat32Array weights;
	for (const double chance :
			{(double)SC_SETTING(p_action, common_chance), (double)SC_SETTING(p_action, uncommon_chance),
					(double)SC_SETTING(p_action, rare_chance), (double)SC_SETTING(p_action, legendary_chance)}) {
		weights.push_back((float)chance);
	}
	return weights;
}

String shown_name_of(const Ref<Resource> &p_item) { return p_item->call(SC_NAME("shown_name")); }

String item_in_words(const StringName &p_variable, const Ref<Resource> &p_item, const String &p_otherwise) {
	return !p_variable.is_empty() ? String(p_variable) : p_item.is_valid() ? shown_name_of(p_item) : p_otherwise;
}

String how_many_in_words(int64_t p_how_many, const StringName &p_variable) {
	return p_variable.is_empty() ? String::num_int64(p_how_many) : String(p_variable);
}

String some_or_every(int64_t p_how_many, const StringName &p_variable) {
	return p_how_many < 1 && p_variable.is_empty() ? String("every") : how_many_in_words(p_how_many, p_variable);
}

String no_item_words(const StringName &p_variable) { return items_script().call(SC_NAME("no_item_words"), p_variable); }
String no_machine_words(SCMachineBase *p_machine, const NodePath &p_path) {
	return items_script().call(SC_NAME("no_machine_words"), p_machine, p_path);
}
