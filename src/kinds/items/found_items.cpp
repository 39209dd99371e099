// The kinds for what a run of the game finds; see the header.
#include "kinds/items/found_items.h"

#include "kinds/items/items.h"
#include "kinds/items/rarity_settings.h"

// ---- Pick Item, Offer Item ----

template <typename K>
static void what_to_choose_from() {
	setting<&K::set_items, &K::get_items>("items", list_of("SCItem"), "The items to choose from.");
	rarity_settings<K>();
}

template <typename K>
static String chosen_in_words(const K &p_kind, const char *p_how, bool p_leaves_out, const char *p_left_out) {
	return vformat("%s = an item %s %d%s", name_or_pick_one(p_kind.store_in), p_how, p_kind.get_items().size(),
			p_leaves_out ? p_left_out : "");
}

static void warn_of_lost_choice(SCMachineBase *p_machine, int index, const SCMachineAction *p_action) {
	p_action->complain(p_machine, index,
			" has no Store In, so the item it picked was lost. Pick a Resource variable beside Store In.");
}

void SCPickItemAction::_bind_methods() {
	using K = SCPickItemAction;
	about<K>("Choose an item at random for a pedestal, a chest or a shop shelf. Rarer items come up less often, and an "
			 "item that has already turned up this run is not offered again. The item chosen goes into a Resource "
			 "variable, for Give Item to give and Set Text to name.");
	what_to_choose_from<K>();
	setting<&K::not_seen_this_run>("Leave out items that have already turned up this run.");
	setting<&K::store_in>("The Resource variable the item chosen goes into.");
	setting<&K::none_left_event>("Sent when there is no item left to choose.");
	ClassDB::bind_method(D_METHOD("_warn", "m", "index"), &K::_warn);
}

void SCPickItemAction::set_starting_values() { items = new_item_list(); }
void SCPickItemAction::set_items(const Array &value) { take_item_list(items, value); }
String SCPickItemAction::_summary() const { return chosen_in_words(*this, "from", not_seen_this_run, " not seen yet"); }
void SCPickItemAction::_warn(SCMachineBase *p_machine, int index) {
	ERR_FAIL_NULL(p_machine);
	warn_of_lost_choice(p_machine, index, this);
}

void SCOfferItemAction::_bind_methods() {
	using K = SCOfferItemAction;
	about<K>(
			"Choose an item to show without using it up, for a pedestal the player may walk away from, a shop shelf, "
			"or a chest that is only opened later. Rarer items come up less often, and an item the player has already "
			"taken this run is not offered. The item goes into a Resource variable, for Show Item to stand up and Give "
			"Item to hand over. Give Item is what uses the item up. Walk away from the pedestal and nothing has been "
			"spent, so what was standing on it can come round again later in the run. Where every pedestal should show "
			"something new whether or not the player takes it, as in a run of one-off rooms, use Pick Item.");
	what_to_choose_from<K>();
	setting<&K::not_taken_this_run>("Leave out items the player has already taken this run.");
	setting<&K::store_in>("The Resource variable the item chosen goes into.");
	setting<&K::none_left_event>("Sent when there is no item left to offer.");
	ClassDB::bind_method(D_METHOD("_warn", "m", "index"), &K::_warn);
}

void SCOfferItemAction::set_starting_values() { items = new_item_list(); }
void SCOfferItemAction::set_items(const Array &value) { take_item_list(items, value); }
String SCOfferItemAction::_summary() const {
	return chosen_in_words(*this, "offered from", not_taken_this_run, " not taken yet");
}
void SCOfferItemAction::_warn(SCMachineBase *p_machine, int index) {
	ERR_FAIL_NULL(p_machine);
	warn_of_lost_choice(p_machine, index, this);
}

// ---- Give Item ----

void SCGiveItemAction::_bind_methods() {
	using K = SCGiveItemAction;
	about<K>("Give an item to a machine, usually the player's. Every stat the item changes is changed there, and the "
			 "item is held for this run and found in the collection. Take Away undoes its changes, for an item swapped "
			 "or lost.");
	setting<&K::what>(choices<K::What>({{"GIVE", "Give"}, {"REMOVE", "Remove"}}), "Give it or take it back.");
	setting<&K::item>(resource("SCItem"), "The item.");
	setting<&K::item_variable>("A Resource variable holding the item instead, such as the one Pick Item chose.");
	setting<&K::machine_path>("The machine the item is given to. It can be a Machine node or a node with one, such as "
							  "the player. Empty gives it to this machine.");
	setting<&K::item_event>(
			"Sent to this machine after giving, carrying the item, so the game can show its name and line.")
			.shown_for<&K::what>({GIVE});
	ClassDB::bind_method(D_METHOD("_warn", "m", "index", "which"), &K::_warn);
}

String SCGiveItemAction::_summary() const {
	return vformat(what == GIVE ? "Give %s to %s" : "Take %s back from %s",
			item_in_words(item_variable, item, not_picked()), name_in_line(machine_path, "this machine"));
}

void SCGiveItemAction::_warn(SCMachineBase *p_machine, int index, int which) {
	ERR_FAIL_NULL(p_machine);
	const String who = vformat("Give Item on %s: ", name_of(p_machine));
	if (which == NO_MACHINE) {
		const Node *node = node_of(p_machine, machine_path);
		say_warning(who +
				(node ? vformat("%s has no Machine on it or above it", node->get_name())
					  : String("the node named in Machine was not found")) +
				", so there is nobody to give it to and none of the item's changes are made. Machine wants a node with "
				"a Machine on it, or under it.");
	} else if (which == NO_ITEM) {
		complain(p_machine, index, "%s, so nothing is %s.", no_item_words(item_variable),
				what == GIVE ? "given" : "taken back");
	}
}

// ---- New Run ----

void SCNewRunAction::_bind_methods() {
	about<SCNewRunAction>("Start a new run, where every item can turn up again and none is held. The collection keeps "
						  "every item ever found.");
}
