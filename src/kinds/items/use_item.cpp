// Use Item; see the header.
#include "kinds/items/use_item.h"

#include "common/names.h"
#include "kinds/items/items.h"

void SCUseItemAction::_bind_methods() {
	using K = SCUseItemAction;
	const auto can_charge = [](const K &k) { return k.may_be(false); };
	const auto can_be_used_up = [](const K &k) { return k.may_be(true); };
	about<K>("Use an item. One used up when used, such as a potion, food or a scroll, comes out of the inventory and "
			 "makes the changes its When Used says on this machine, wearing off after its For Seconds if it has them. "
			 "With none left, None Left Event is sent. An active item, used with a button, is used once it is charged. "
			 "Its Use Event is sent to this machine, which does what the item does, and its charge starts again from "
			 "0. Not charged yet, Not Ready Event is sent. Clearing rooms fills the charge, so add to the charge "
			 "variable when a room is cleared.");
	setting<&K::item_variable>(
			"A Resource variable holding the item, such as the active item a player has found. Leave empty to use the "
			"item picked below.");
	setting<&K::item>(resource("SCItem"), "The item, picked here. Used when no variable is picked above.");
	setting<&K::charge_variable>(
			"The float or int variable holding how many rooms have been cleared since it was last used, for an active "
			"item.")
			.shown_if(can_charge);
	setting<&K::not_ready_event>("Sent when an active item is not charged yet, or there is no item.")
			.shown_if(can_charge);
	setting<&K::bag_path>(
			"The inventory an item used up when used comes out of. Leave empty for the Inventory on this machine's own "
			"node.")
			.shown_if(can_be_used_up);
	setting<&K::none_left_event>(
			"Sent when an item used up when used has none left in the inventory, in which case nothing is used. Empty "
			"sends nothing.")
			.shown_if(can_be_used_up);
	setting<&K::on_path>(
			"Who uses an item that is used up, and is changed by it. This is a Machine node or a node with one, such "
			"as the player drinking a potion chosen in an inventory. Empty is this machine. An item used with a charge "
			"sends its Use Event to this machine.");
	ClassDB::bind_method(D_METHOD("_warn", "m", "index", "which", "using"), &K::_warn);
	ClassDB::bind_method(D_METHOD("_item", "m"), &K::_item);
}

bool SCUseItemAction::may_be(bool used_up) const {
	return !item_variable.is_empty() || item.is_null() || item->get(SC_NAME("used_up")).booleanize() == used_up;
}

Ref<Resource> SCUseItemAction::_item(SCMachineBase *p_machine) { return item_of(p_machine, this); }

String SCUseItemAction::_summary() const {
	const String what = item_in_words(item_variable, item, not_picked());
	if (item_variable.is_empty() && item.is_null()) {
		return "Use " + what;
	}
	return may_be(false) && !charge_variable.is_empty()
			? vformat("Use %s when %s is full", what, charge_variable)
			: vformat("Use %s from %s", what, name_in_line(bag_path, "the inventory"));
}

void SCUseItemAction::_warn(SCMachineBase *p_machine, int index, int which, const Ref<Resource> &p_using) {
	ERR_FAIL_NULL(p_machine);
	String who = vformat("Use Item on %s: ", name_of(p_machine));
	switch (which) {
		case NO_ITEM:
			complain(p_machine, index,
					"no item is picked, so nothing is used. Pick one in its Item, or a variable holding one.");
			break;
		case NO_INVENTORY:
			ERR_FAIL_COND(p_using.is_null());
			complain(p_machine, index,
					"%s is used up when used, but there is no Inventory to take it out of. Add an Inventory node under "
					"%s, or point Bag at one.",
					shown_name_of(p_using), name_in_line(bag_path));
			break;
		case CHANGES_NOTHING:
			ERR_FAIL_COND(p_using.is_null());
			complain(p_machine, index,
					"%s is used up when used, but it has no When Used changes, so using it does nothing but take it "
					"out of the inventory.",
					shown_name_of(p_using));
			break;
		case NO_MACHINE:
			warn_once_for(p_machine, "use item on",
					who + no_machine_words(p_machine, on_path) + ", so the item is used on this machine instead.");
			break;
		default: break;
	}
}
