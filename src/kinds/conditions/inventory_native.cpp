// How the Inventory Has condition is answered while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/conditions/inventory.h"
#include "kinds/items/items.h"

#include <algorithm>

namespace {

/// A variable that holds something else counts as holding none.
Object *item_to_look_for(SCMachineBase *machine, Object *condition) {
	const StringName variable = SC_SETTING(condition, item_variable);
	return variable.is_empty() ? live_object(SC_SETTING(condition, item)) : item_held_in(machine->get_value(variable));
}

bool check_inventory(SCMachineBase *machine, Object *condition) {
	const auto no = [&](SCInventoryHasCondition::Problem which) {
		warn_condition_once(machine, condition, SC_NAME("_warn_bag_has"), which);
		return false;
	};
	Object *inventory = inventory_at(machine, SC_SETTING(condition, bag_path), SCWhichInventory::ANY);
	if (!inventory) {
		return no(SCInventoryHasCondition::NO_INVENTORY);
	}
	switch ((int64_t)SC_SETTING(condition, test)) {
		case SCInventoryHasCondition::IS_FULL: return inventory->call(SC_NAME("is_full")).booleanize();
		case SCInventoryHasCondition::IS_EMPTY: return (int64_t)inventory->call(SC_NAME("stacks")) == 0;
		default: break;
	}
	Object *item = item_to_look_for(machine, condition);
	if (!item) {
		return no(SCInventoryHasCondition::NO_ITEM);
	}
	const int64_t at_least = std::max<int64_t>(SC_SETTING(condition, at_least), 1);
	return inventory->call(SC_NAME("has"), item, at_least).booleanize();
}

} // namespace

SC_NATIVES(inventory_condition) { register_native_condition("SCInventoryHasCondition", &check_inventory); }
