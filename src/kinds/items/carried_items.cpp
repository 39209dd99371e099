// The kinds for what is carried in an inventory; see the header.
#include "kinds/items/carried_items.h"

#include "common/names.h"
#include "kinds/items/items.h"

// ---- Add Item, Remove Item ----

void SCAddItemAction::_bind_methods() {
	using K = SCAddItemAction;
	about<K>("Put something in an inventory, such as loot into the player's pack, stock onto a shop shelf or a key "
			 "into a chest. It answers with one event when it all went in and another when it did not. A template can "
			 "then say \"your pack is full\", and the thing is never quietly lost. Stacks already in the inventory are "
			 "topped up before a new one is started, so twenty arrows take one slot, not twenty.");
	setting<&K::bag_path>("The inventory to put it in. Leave empty for the Inventory on this machine's own node.");
	setting<&K::item>(resource("SCItem"), "The item.");
	setting<&K::item_variable>("A Resource variable holding the item instead, such as the one Pick Item chose.");
	setting<&K::how_many>(range("1,100,1,or_greater,hide_slider"),
			"How many of it, 1 or more. At 0 it adds none and prints a warning.");
	setting<&K::how_many_variable>("Read how many from this variable instead.");
	setting<&K::added_event>("Sent when every one of them went in. Empty sends nothing.");
	setting<&K::no_room_event>(
			"Sent when some or none of them did, because the inventory had no room. Empty sends nothing.");
	ClassDB::bind_method(D_METHOD("_warn", "m", "index", "which", "asked"), &K::_warn);
}

void SCRemoveItemAction::_bind_methods() {
	using K = SCRemoveItemAction;
	about<K>("Take something out of an inventory, such as spending a key on a door, paying for a purchase, or a thief "
			 "lifting a purse. It answers with one event when it all came out and another when there was not enough, "
			 "so a door can stay shut when nobody had the key.");
	setting<&K::bag_path>("The inventory to take it from. Leave empty for the Inventory on this machine's own node.");
	setting<&K::item>(resource("SCItem"), "The item.");
	setting<&K::item_variable>("A Resource variable holding the item instead.");
	setting<&K::how_many>(
			range("1,100,1,or_greater,hide_slider"), "How many of it, 1 or more. 0 does nothing, and says so.");
	setting<&K::how_many_variable>("Read how many from this variable instead.");
	setting<&K::removed_event>("Sent when every one of them came out. Empty sends nothing.");
	setting<&K::not_enough_event>("Sent when there were not enough, in which case NOTHING is taken, because a purchase "
								  "half paid for is worse than one refused. Empty sends nothing.");
	ClassDB::bind_method(D_METHOD("_warn", "m", "index", "which", "asked"), &K::_warn);
}

template <typename K>
static String in_or_out(const char *p_line, const K &p_kind) {
	return vformat(p_line, how_many_in_words(p_kind.how_many, p_kind.how_many_variable),
			item_in_words(p_kind.item_variable, p_kind.item, "nothing"),
			name_in_line(p_kind.bag_path, "the inventory"));
}
String SCAddItemAction::_summary() const { return in_or_out("Put %s %s in %s", *this); }
String SCRemoveItemAction::_summary() const { return in_or_out("Take %s %s out of %s", *this); }

/// " (from price)"
static String from_variable(const StringName &p_variable) {
	return p_variable.is_empty() ? String() : vformat(" (from %s)", p_variable);
}

void SCAddItemAction::_warn(SCMachineBase *p_machine, int index, int which, int64_t asked) {
	ERR_FAIL_NULL(p_machine);
	switch (which) {
		case TOO_FEW_ASKED:
			complain(p_machine, index, "how many is %d%s, so nothing is put in and no event is sent.", asked,
					from_variable(how_many_variable));
			break;
		case NO_INVENTORY:
			complain(p_machine, index,
					"there is no Inventory to put anything in. Add an Inventory node under %s, or point Bag at one.",
					name_in_line(bag_path));
			break;
		case NO_ITEM:
			complain(
					p_machine, index, "%s, so there is nothing to put in the inventory.", no_item_words(item_variable));
			break;
		default: break;
	}
}

void SCRemoveItemAction::_warn(SCMachineBase *p_machine, int index, int which, int64_t asked) {
	ERR_FAIL_NULL(p_machine);
	switch (which) {
		case TOO_FEW_ASKED:
			complain(p_machine, index, "how many is %d%s, so nothing is taken out and no event is sent.", asked,
					from_variable(how_many_variable));
			break;
		case NO_INVENTORY:
			complain(p_machine, index,
					"there is no Inventory to take anything out of. Add an Inventory node under %s, or point Bag at "
					"one.",
					name_in_line(bag_path));
			break;
		case NO_ITEM:
			complain(p_machine, index, "%s, so there is nothing to take out.", no_item_words(item_variable));
			break;
		default: break;
	}
}

// ---- Count Item ----

void SCCountItemAction::_bind_methods() {
	using K = SCCountItemAction;
	about<K>("How many of something an inventory is carrying, into a variable. That could be the number on an arrow "
			 "counter, the coins a shop compares against a price, or whether there is any bread left. Put the answer "
			 "in a variable and Set Text can show it and a Check can ask about it. It can also count what the "
			 "inventory is holding altogether, for \"12 of 20 slots\" on a panel. It counts once, as its state begins. "
			 "For a counter that is always on the screen, give that a machine of its own, which counts again after a "
			 "short Wait.");
	setting<&K::bag_path>("The inventory to count in. Leave empty for the Inventory on this machine's own node.");
	setting<&K::counts>(
			choices<Counts>({{"ONE_ITEM", "One Item"}, {"STACKS_USED", "Stacks Used"}, {"SLOTS_FREE", "Slots Free"}}),
			"What to count.");
	setting<&K::item>(resource("SCItem"), "The item to count, when it is counting one.")
			.shown_for<&K::counts>({ONE_ITEM});
	setting<&K::item_variable>("A Resource variable holding the item instead.").shown_for<&K::counts>({ONE_ITEM});
	setting<&K::store_in>("The int variable the answer goes into.");
	ClassDB::bind_method(D_METHOD("_warn", "m", "index", "which"), &K::_warn);
}

String SCCountItemAction::_summary() const {
	const String where = name_in_line(bag_path, "the inventory");
	switch (counts) {
		case STACKS_USED: return vformat("Count the slots %s has in use into %s", where, store_in);
		case SLOTS_FREE: return vformat("Count the slots %s has free into %s", where, store_in);
		default:
			return vformat(
					"Count the %s in %s into %s", item_in_words(item_variable, item, "nothing"), where, store_in);
	}
}

void SCCountItemAction::_warn(SCMachineBase *p_machine, int index, int which) {
	ERR_FAIL_NULL(p_machine);
	if (which == NO_INVENTORY) {
		complain(p_machine, index,
				"there is no Inventory to count in. Add an Inventory node under %s, or point Bag at one.",
				name_in_line(bag_path));
	} else if (which == NO_ITEM) {
		complain(p_machine, index, "%s, so there is nothing to count.", no_item_words(item_variable));
	}
}

// ---- Move Item ----

void SCMoveItemAction::_bind_methods() {
	using K = SCMoveItemAction;
	const auto moves_one_item = [](const K &k) { return !k.moves_everything(); };
	about<K>("Move something from one inventory to another, such as taking loot out of a chest, buying from a shop, "
			 "handing a quest item to somebody or dropping a purse when robbed. Nothing is ever made or lost by a "
			 "move. What the other inventory has no room for stays where it was, and the action says how many really "
			 "moved, so a chest that could not be emptied still holds the rest of it.");
	setting<&K::from_path>("The inventory it comes from. Leave empty for the Inventory on this machine's own node.");
	setting<&K::to_path>("The inventory it goes to.");
	setting<&K::item>(resource("SCItem"),
			"The item. Leave it empty, with no variable either, and EVERYTHING in the inventory moves. That empties a "
			"chest, takes what a dropped stack holds, or strips what a defeated enemy was carrying.");
	setting<&K::item_variable>("A Resource variable holding the item instead.");
	setting<&K::how_many>(range("0,100,1,or_greater,hide_slider"),
			"How many of it. Zero or less moves every one there is, for emptying a chest. When there are fewer, those "
			"move. To pay a price, take Remove Item, which takes all of it or nothing.")
			.shown_if(moves_one_item);
	setting<&K::how_many_variable>("Read how many from this variable instead.").shown_if(moves_one_item);
	setting<&K::store_moved_in>("The variable how many really moved goes into. Empty stores nothing.");
	setting<&K::moved_event>("Sent when every one of them moved. Empty sends nothing.");
	setting<&K::no_room_event>("Sent when some or none of them moved, because the other inventory had no room for them "
							   "or there were not that many to move. Empty sends nothing.");
	ClassDB::bind_method(D_METHOD("_warn", "m", "index", "which", "from_missing"), &K::_warn);
}

String SCMoveItemAction::_summary() const {
	const String where = name_in_line(to_path, "the other inventory");
	if (moves_everything()) {
		return vformat("Move everything to %s", where);
	}
	return vformat("Move %s %s to %s", some_or_every(how_many, how_many_variable),
			item_in_words(item_variable, item, ""), where);
}

void SCMoveItemAction::_warn(SCMachineBase *p_machine, int index, int which, bool from_missing) {
	ERR_FAIL_NULL(p_machine);
	if (which == NO_INVENTORY) {
		complain(p_machine, index,
				"it needs an Inventory at both ends, and %s is missing. Add an Inventory node there, or point From or "
				"To at one.",
				from_missing ? "From" : "To");
	} else if (which == NO_ITEM) {
		complain(p_machine, index,
				"%s, so nothing is moved. Leave Item Variable empty as well as Item to move everything.",
				no_item_words(item_variable));
	}
}

// ---- Sort Inventory ----

void SCSortInventoryAction::_bind_methods() {
	using K = SCSortInventoryAction;
	about<K>("Put an inventory's stacks in order, so a panel draws them tidily. Sort them by name, by what sort of "
			 "thing they are, or with the rarest first. Nothing is added or taken away. Only the order changes. Run it "
			 "when a panel is opened, or after a fight. It does not need to run every frame.");
	setting<&K::bag_path>("The inventory to put in order. Leave empty for the Inventory on this machine's own node.");
	setting<&K::order>(choices_of("SCInventory.SortBy", "Name:0,Type:1,Rarity:2"), "What to order them by.");
	ClassDB::bind_method(D_METHOD("_warn", "m", "index"), &K::_warn);
}

String SCSortInventoryAction::_summary() const {
	const char *line = order == 2 ? "Order %s with the rarest first"
			: order == 1		  ? "Order %s by what things are"
								  : "Order %s by name";
	return vformat(line, name_in_line(bag_path, "the inventory"));
}

void SCSortInventoryAction::_warn(SCMachineBase *p_machine, int index) {
	ERR_FAIL_NULL(p_machine);
	complain(p_machine, index,
			"there is no Inventory to put in order. Add an Inventory node under %s, or point Bag at one.",
			name_in_line(bag_path));
}
