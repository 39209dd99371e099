// The kinds for what a character wears; see the header.
#include "kinds/items/worn_items.h"

#include "common/names.h"
#include "kinds/items/items.h"

static const char *missing_one(bool worn_missing) {
	return worn_missing ? "the worn Inventory" : "the carried Inventory";
}

// ---- Equip Item ----

void SCEquipItemAction::_bind_methods() {
	using K = SCEquipItemAction;
	about<K>(
			"Wear something, putting a sword into the weapon slot or a helmet onto the head. It takes the item out of "
			"the inventory it is carried in, puts it in the slot named in its Slot, and makes its stat changes on the "
			"character. A sword that adds 2 to damage adds it while it is worn and stops when it comes off. Whatever "
			"was in that slot already comes off first and goes back into the inventory. If there is no room for it "
			"there, nothing changes and Cannot Equip is sent, and the old sword is never lost. The character needs two "
			"Inventories, one with Slot Names filled in for what it wears and an ordinary one it carries things in. "
			"Left empty, this finds both on its own node.");
	setting<&K::worn_path>(
			"The inventory with Slot Names, holding what is worn. Leave empty for the worn Inventory on this machine's "
			"own node.");
	setting<&K::from_path>(
			"The inventory the item is carried in. Leave empty for the ordinary Inventory on this machine's own node.");
	setting<&K::item>(resource("SCItem"), "The item to wear.");
	setting<&K::item_variable>("A Resource variable holding the item instead.");
	setting<&K::on_path>(
			"The machine whose stats the item changes. It can be a Machine node or a node with one, such as the "
			"player. Empty changes this machine's.");
	setting<&K::equipped_event>(
			"Sent once it is worn, carrying the item, so a HUD can name what was put on. Empty sends nothing.");
	setting<&K::cannot_event>(
			"Sent instead when it cannot be worn. Perhaps it is not being carried, it goes in no slot this inventory "
			"has, or what was worn there had nowhere to go. Empty sends nothing.");
	ClassDB::bind_method(D_METHOD("_warn", "m", "index", "which", "worn_missing", "wearing", "worn"), &K::_warn);
}

String SCEquipItemAction::_summary() const { return "Wear " + item_in_words(item_variable, item, "nothing"); }

void SCEquipItemAction::_warn(SCMachineBase *p_machine, int index, int which, bool worn_missing,
		const Ref<Resource> &p_wearing, Node *p_worn) {
	ERR_FAIL_NULL(p_machine);
	switch (which) {
		case NO_INVENTORY:
			complain(p_machine, index,
					"it needs two Inventories, one with Slot Names for what is worn and an ordinary one for what is "
					"carried, and %s is missing.",
					missing_one(worn_missing));
			break;
		case NO_ITEM:
			complain(p_machine, index, "%s, so there is nothing to wear.", no_item_words(item_variable));
			break;
		case NO_SLOT:
			ERR_FAIL_COND(p_wearing.is_null());
			ERR_FAIL_NULL(p_worn);
			complain(p_machine, index,
					"%s goes in no slot %s has. Set the item's Slot to one of that inventory's Slot Names.",
					shown_name_of(p_wearing), p_worn->get_name());
			break;
		case NO_MACHINE:
			ERR_FAIL_COND(p_wearing.is_null());
			complain(p_machine, index,
					"%s, so there is nobody for %s to change and it is not put on. On wants a node with a Machine on "
					"it, or a Machine node.",
					no_machine_words(p_machine, on_path), shown_name_of(p_wearing));
			break;
		default: break;
	}
}

// ---- Unequip Item ----

void SCUnequipItemAction::_bind_methods() {
	using K = SCUnequipItemAction;
	about<K>("Take something off. It goes back into the inventory it came from, with its stat changes undone. A sword "
			 "that added 2 to damage stops adding it. If there is no room in the inventory for it, it stays on and "
			 "Cannot Take Off is sent. It is never dropped where nobody can reach it.");
	setting<&K::worn_path>(
			"The inventory with Slot Names, holding what is worn. Leave empty for the worn Inventory on this machine's "
			"own node.");
	setting<&K::to_path>(
			"The inventory it goes back into. Leave empty for the ordinary Inventory on this machine's own node.");
	setting<&K::slot>(
			"The slot to empty, such as Weapon. One of the worn inventory's Slot Names. Or leave it empty and name the "
			"item below, as a panel hands it over when the player chooses what to take off.");
	setting<&K::item>(resource("SCItem"),
			"The item to take off, when no slot is named above. It comes off the slot named in its Slot, if it is the "
			"one worn there.");
	setting<&K::item_variable>(
			"A Resource variable holding that item instead, such as the one that the player chose from a list.");
	setting<&K::on_path>("The machine whose stats the item was changing. Empty changes this machine's.");
	setting<&K::taken_off_event>(
			"Sent once it is off and back in the inventory, carrying the item. Empty sends nothing.");
	setting<&K::cannot_event>(
			"Sent when nothing is worn in that slot, or there is no room in the inventory for it. Empty sends no "
			"event.");
	ClassDB::bind_method(D_METHOD("_warn", "m", "index", "which", "worn_missing", "from_slot", "worn"), &K::_warn);
}

String SCUnequipItemAction::_summary() const {
	return slot.is_empty() ? "Take off " + item_in_words(item_variable, item, "nothing yet")
						   : vformat("Take off what is worn in %s", slot);
}

void SCUnequipItemAction::_warn(
		SCMachineBase *p_machine, int index, int which, bool worn_missing, const StringName &from_slot, Node *p_worn) {
	ERR_FAIL_NULL(p_machine);
	switch (which) {
		case NO_INVENTORY:
			complain(p_machine, index,
					"it needs two Inventories, one with Slot Names for what is worn and an ordinary one to put it back "
					"in, and %s is missing.",
					missing_one(worn_missing));
			break;
		case NO_SLOT_NAMED: {
			const bool has_item = item_variable.is_empty() && item.is_valid();
			complain(p_machine, index,
					"no Slot is named and %s, so it cannot tell what to take off. Name a Slot, or pick the item.",
					has_item ? String("the item's Equips To is empty") : no_item_words(item_variable));
			break;
		}
		case NO_SUCH_SLOT: {
			ERR_FAIL_NULL(p_worn);
			const PackedStringArray names = p_worn->get(SC_NAME("slot_names"));
			complain(p_machine, index,
					"%s has no slot called %s, so nothing can be taken off it. Its Slot Names are %s.",
					p_worn->get_name(), from_slot, String(", ").join(names));
			break;
		}
		case NO_MACHINE:
			complain(p_machine, index,
					"%s, so there is nobody whose changes to undo, and it is left on. On wants a node with a Machine "
					"on it, or a Machine node.",
					no_machine_words(p_machine, on_path));
			break;
		default: break;
	}
}
