// See the header.
#include "kinds/items/items.h"

#include "common/names.h"
#include "common/nodes.h"
#include "common/setting_reader.h"
#include "common/values.h"
#include "sc_action.h"
#include "sc_machine.h"

SCAddonScript &bag_script() {
	static SCAddonScript script("bag.gd");
	return script;
}
SCAddonScript &items_script() {
	static SCAddonScript script("tallowmere_items.gd");
	return script;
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
