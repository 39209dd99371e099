// Drop Loot; see the header.
#include "kinds/items/drop_loot.h"

#include "common/names.h"
#include "kinds/items/item_numbers.h"
#include "kinds/items/items.h"
#include "kinds/items/rarity_settings.h"

void SCDropLootAction::_bind_methods() {
	using K = SCDropLootAction;
	about<K>(
			"Drop loot on the floor, as a beaten enemy, a broken pot or an opened chest does in an action role-playing "
			"game. Now and then there is an item from a list, rarer ones less often, and a handful of gold. What drops "
			"lies on the floor with a glow and its name in the colour of how rare it is (white, blue, yellow, orange), "
			"and a player walking over it picks it up into their Inventory, gold onto their gold variable. Varies By "
			"gives each item dropped its own numbers, a little better or worse than the item it was made from. "
			"A hero takes them all for that item. In a game with translations, gold and the items' names are looked up "
			"there.");
	const SCHint percent = range("0.0,100.0,1.0,suffix:%");
	const SCHint count = range("0,1000,1,or_greater,hide_slider");
	setting<&K::set_items, &K::get_items>(
			"items", list_of("SCItem"), "The items it can drop. Rarer ones drop less often, as the chances below say.");
	setting<&K::item_chance>(percent, "How likely it is to drop an item at all, from 0 (never) to 100 (always).");
	rarity_settings<K>();
	setting<&K::drops_what_it_carries>(
			"Whatever it carries in its own Inventory drops too, every time, beside what it drops by chance. A boss "
			"carrying its crown always drops it. Each can carry something different, set in its Inventory's Starts "
			"With.");
	setting<&K::varies_by>(percent,
			"Each item dropped has its own numbers, up to this much better or worse than the item it was made from. 20 "
			"is a fifth either way, and 0 drops them as made.");
	setting<&K::gold_least>(count, "The least gold it drops. With the most at 0, no gold.");
	setting<&K::gold_most>(count, "The most gold it drops.");
	setting<&K::gold_goes_into>(
			"The float or int variable gold is added to on whoever picks it up, such as the player's gold. It is "
			"theirs, not this machine's.");
	setting<&K::item_sound>(
			resource("AudioStream"), "The sound played when an item it dropped is picked up. Empty plays none.");
	setting<&K::gold_sound>(resource("AudioStream"), "The sound played when its gold is picked up. Empty plays none.");
	setting<&K::dropped_event>("Sent to this machine when something has dropped, carrying what.");
	ClassDB::bind_method(D_METHOD("_warn", "m", "index", "body"), &K::_warn);
	const StringName &own = get_class_static();
	ClassDB::bind_static_method(own, D_METHOD("ground_loot"), &K::ground_loot);
	ClassDB::bind_static_method(own, D_METHOD("varied_from"), &item_varied_from);
	ClassDB::bind_static_method(own, D_METHOD("numbers_of", "item"), &numbers_of_item);
	ClassDB::bind_static_method(own, D_METHOD("with_numbers", "item", "numbers"), &item_with_numbers);
}

void SCDropLootAction::set_starting_values() { items = new_item_list(); }
void SCDropLootAction::set_items(const Array &value) { take_item_list(items, value); }

String SCDropLootAction::_summary() const {
	PackedStringArray parts;
	if (!items.is_empty()) {
		parts.push_back(vformat("%d%% an item from %d", (int64_t)item_chance, items.size()));
	}
	if (gold_most >= 1) {
		parts.push_back(vformat("%d to %d gold", gold_least, gold_most));
	}
	if (drops_what_it_carries) {
		parts.push_back("what it carries");
	}
	return "Drop " + (parts.is_empty() ? String("nothing yet") : String(" and ").join(parts));
}

void SCDropLootAction::_warn(SCMachineBase *p_machine, int index, Node *body) {
	ERR_FAIL_NULL(p_machine);
	complain(p_machine, index,
			" drops loot onto the floor where %s is, and %s has no place in the world, as it is not a 2D or a 3D node.",
			body ? String(body->get_name()) : String("nothing"), body ? String(body->get_name()) : String("it"));
}

Ref<Script> SCDropLootAction::ground_loot() { return Ref<Script>(ground_loot_script().get()); }
