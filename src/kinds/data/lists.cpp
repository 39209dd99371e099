// The kinds that keep lists and tables; see the header.
#include "kinds/data/lists.h"

/// p_thing: "list" or "table"; p_type: "an Array" or "a Dictionary".
static void warn_wrong_kind(SCMachineBase *m, int p_index, const SCMachineAction *p_action,
		const StringName &p_variable, const Variant &p_held, const char *p_thing, const char *p_type) {
	p_action->complain(m, p_index,
			"%s held %s, not a %s, so it was started again as an empty %s. Make %s %s under Variables in its template.",
			p_variable, kind_in_words(p_held), p_thing, p_thing, p_variable, p_type);
}

static void warn_answer_lost(
		SCMachineBase *m, int p_index, const SCMachineAction *p_action, const String &p_operation) {
	p_action->complain(m, p_index,
			"%s has an answer and nowhere to put it, so it was lost. Pick a variable under Store In.", p_operation);
}

// ---- Array ----

void SCArrayAction::_bind_methods() {
	using K = SCArrayAction;
	about<K>("Work with a list held in a variable. You can add to it, put an item in at a place or change the one "
			 "there, read an item, find where one is, count it, take one at random, put it in order, shuffle it, turn "
			 "it round, add a whole other list to it, move an item from it to another list, make it a given length, or "
			 "empty it. A list is how a machine remembers several things, such as the doors it has opened, the enemies "
			 "in the room, a set of spawn points to choose from or a deck of cards.");
	setting<&K::list_variable>("The variable holding the list. It is made for you if it does not exist yet.");
	setting<&K::operation>(
			choices<K::Operation>({{"APPEND", "Append"}, {"ERASE", "Erase"}, {"GET", "Get"}, {"SIZE", "Size"},
					{"PICK_RANDOM", "Pick Random"}, {"CLEAR", "Clear"}, {"HAS", "Has"}, {"INSERT", "Insert"},
					{"SET", "Set"}, {"REMOVE_AT", "Remove At"}, {"FIND", "Find"}, {"SORT", "Sort"},
					{"SORT_DESCENDING", "Sort Descending"}, {"SHUFFLE", "Shuffle"}, {"APPEND_ARRAY", "Append Array"},
					{"MOVE_ITEM", "Move Item"}, {"RESIZE", "Resize"}, {"REVERSE", "Reverse"}}),
			"What to do with it.");
	setting<&K::item>(anything(), "The item for Append, Erase, Has, Insert, Set and Find.")
			.shown_for<&K::operation>({APPEND, ERASE, HAS, INSERT, SET, FIND});
	setting<&K::item_variable>("Read the item from this variable instead.")
			.shown_for<&K::operation>({APPEND, ERASE, HAS, INSERT, SET, FIND});
	setting<&K::index>("The place, counting from 0, for Get, Insert, Set, Remove At and Move Item. Negative counts "
					   "back from the end, so -1 is the last. Past either end finds nothing, except that Insert one "
					   "past the last puts the item on the end.")
			.shown_for<&K::operation>({GET, INSERT, SET, REMOVE_AT, MOVE_ITEM});
	setting<&K::other_array_variable>("For Append Array, the variable holding the other list, whose items are all put "
									  "on the end of this one. It is left as it is.")
			.shown_for<&K::operation>({APPEND_ARRAY});
	setting<&K::store_moved_item_in>("For Move Item, the variable holding the list the item is put on the end of, such "
									 "as the hand a card is dealt into. It is made for you if it does not exist yet.")
			.shown_for<&K::operation>({MOVE_ITEM});
	setting<&K::new_size>(range("0,100,1,or_greater,hide_slider"),
			"For Resize, how many items the list is to hold. New places on the end stay empty until something is put "
			"there.")
			.shown_for<&K::operation>({RESIZE});
	setting<&K::store_in>("The variable the answer goes into, for Get, Size, Pick Random, Has and Find. Find gives -1 "
						  "when the item is not there.")
			.shown_for<&K::operation>({GET, SIZE, PICK_RANDOM, HAS, FIND});
	setting<&K::empty_event>(
			"Sent when the item or the place is not there. That means Get, Set, Remove At or Move Item past either "
			"end, Pick Random on an empty list, or Has or Find without the item. Empty sends nothing.")
			.shown_for<&K::operation>({GET, PICK_RANDOM, HAS, SET, REMOVE_AT, FIND, MOVE_ITEM});

	ClassDB::bind_method(D_METHOD("_warn_not_a_list", "m", "action_index", "held"), &K::_warn_not_a_list);
	ClassDB::bind_method(D_METHOD("_warn_answer_lost", "m", "action_index"), &K::_warn_answer_lost);
	ClassDB::bind_method(D_METHOD("_warn_no_other_list", "m", "action_index", "other"), &K::_warn_no_other_list);
	ClassDB::bind_method(D_METHOD("_warn_nowhere_to_move", "m", "action_index"), &K::_warn_nowhere_to_move);
	ClassDB::bind_method(D_METHOD("_warn_move_not_a_list", "m", "action_index", "there"), &K::_warn_move_not_a_list);
	ClassDB::bind_method(D_METHOD("_warn_negative_size", "m", "action_index"), &K::_warn_negative_size);
}

String SCArrayAction::_summary() const {
	String its_item = item.get_type() == Variant::NIL ? String("it") : said(item);
	if (!item_variable.is_empty()) {
		its_item = vformat("[%s]", item_variable);
	}
	switch (operation) {
		case APPEND: return vformat("Add %s to %s", its_item, list_variable);
		case ERASE: return vformat("Remove %s from %s", its_item, list_variable);
		case GET: return vformat("%s = item %d of %s", store_in, index, list_variable);
		case SIZE: return vformat("%s = number of %s", store_in, list_variable);
		case PICK_RANDOM: return vformat("%s = one of %s at random", store_in, list_variable);
		case CLEAR: return vformat("Empty %s", list_variable);
		case HAS: return vformat("%s = does %s have %s", store_in, list_variable, its_item);
		case INSERT: return vformat("Put %s into %s at %d", its_item, list_variable, index);
		case SET: return vformat("Change item %d of %s to %s", index, list_variable, its_item);
		case REMOVE_AT: return vformat("Remove item %d from %s", index, list_variable);
		case FIND: return vformat("%s = where %s is in %s", store_in, its_item, list_variable);
		case SORT: return vformat("Sort %s, smallest first", list_variable);
		case SORT_DESCENDING: return vformat("Sort %s, largest first", list_variable);
		case SHUFFLE: return vformat("Shuffle %s", list_variable);
		case APPEND_ARRAY:
			return vformat("Add every item of %s to %s", name_or_pick_one(other_array_variable), list_variable);
		case MOVE_ITEM:
			return vformat("Move item %d of %s to %s", index, list_variable, name_or_pick_one(store_moved_item_in));
		case RESIZE: return vformat("Make %s %d long", list_variable, new_size);
		case REVERSE: return vformat("Reverse %s", list_variable);
	}
	return String();
}

void SCArrayAction::_warn_not_a_list(SCMachineBase *m, int action_index, const Variant &held) {
	warn_wrong_kind(m, action_index, this, list_variable, held, "list", "an Array");
}

void SCArrayAction::_warn_answer_lost(SCMachineBase *m, int action_index) {
	warn_answer_lost(m, action_index, this, choice_in_words(get_class_static(), "Operation", operation));
}

void SCArrayAction::_warn_no_other_list(SCMachineBase *m, int action_index, const Variant &other) {
	const String found = other_array_variable.is_empty()
			? String("none is picked")
			: vformat("%s holds %s", other_array_variable, kind_in_words(other));
	complain(m, action_index,
			"Append Array adds another list's items, and %s, so nothing was added. Pick a variable holding an Array "
			"under Other Array Variable.",
			found);
}

void SCArrayAction::_warn_nowhere_to_move(SCMachineBase *m, int action_index) {
	complain(m, action_index,
			"Move Item has nowhere to put the item, so it was left where it was. Pick the list it goes to under Store "
			"Moved Item In.");
}

void SCArrayAction::_warn_move_not_a_list(SCMachineBase *m, int action_index, const Variant &there) {
	complain(m, action_index,
			"Move Item puts the item on the end of a list, and %s holds %s, so it was left where it was. Pick a "
			"variable holding an Array under Store Moved Item In.",
			store_moved_item_in, kind_in_words(there));
}

void SCArrayAction::_warn_negative_size(SCMachineBase *m, int action_index) {
	complain(m, action_index, "a list cannot be %d items long, so it was emptied. Give New Size 0 or more.", new_size);
}

// ---- Dictionary ----

void SCDictionaryAction::_bind_methods() {
	using K = SCDictionaryAction;
	about<K>(
			"Work with a table held in a variable. A table is a set of entries, each a name with a value, such as how "
			"many of each item the player carries, the best time on each level, or which doors are open. Set an entry, "
			"read one, ask whether it is there, take one out, count them, list their names, or empty the table.");
	setting<&K::table_variable>("The variable holding the table. It is made for you if it does not exist yet.");
	setting<&K::operation>(choices<K::Operation>({{"SET", "Set"}, {"GET", "Get"}, {"HAS", "Has"}, {"ERASE", "Erase"},
								   {"SIZE", "Size"}, {"KEYS", "Keys"}, {"CLEAR", "Clear"}, {"ADD", "Add"},
								   {"KEYS_BY_VALUE_ASCENDING", "Keys By Value Ascending"},
								   {"KEYS_BY_VALUE_DESCENDING", "Keys By Value Descending"}}),
			"What to do with it.");
	setting<&K::entry>("The name of the entry, for Set, Get, Has, Erase and Add.")
			.shown_for<&K::operation>({SET, GET, HAS, ERASE, ADD});
	setting<&K::value>(anything(),
			"The value Set gives the entry, or the number Add adds to it. Take some away with a negative number.")
			.shown_for<&K::operation>({SET, ADD});
	setting<&K::value_variable>("Read the value from this variable instead.").shown_for<&K::operation>({SET, ADD});
	setting<&K::store_in>("The variable the answer goes into, for Get, Has, Size, the Keys choices and Add. Add puts "
						  "the entry's new total there.")
			.shown_for<&K::operation>({GET, HAS, SIZE, KEYS, ADD, KEYS_BY_VALUE_ASCENDING, KEYS_BY_VALUE_DESCENDING});
	setting<&K::missing_event>("Sent when Get, Has or Erase finds no entry with that name. Empty sends nothing.")
			.shown_for<&K::operation>({GET, HAS, ERASE});
	setting<&K::remove_at_nothing>(
			"For Add, take the entry out when its total reaches 0 or less, so a name whose count has run out is no "
			"longer listed or counted. The new total still goes into the variable below.")
			.shown_for<&K::operation>({ADD});

	ClassDB::bind_method(D_METHOD("_warn_not_a_table", "m", "action_index", "held"), &K::_warn_not_a_table);
	ClassDB::bind_method(D_METHOD("_warn_answer_lost", "m", "action_index"), &K::_warn_answer_lost);
}

String SCDictionaryAction::_summary() const {
	const String its_entry = entry.is_empty() ? String("an entry") : entry;
	switch (operation) {
		case SET: return vformat("Set %s in %s", its_entry, table_variable);
		case GET: return vformat("%s = %s in %s", store_in, its_entry, table_variable);
		case HAS: return vformat("%s = does %s have %s", store_in, table_variable, its_entry);
		case ERASE: return vformat("Remove %s from %s", its_entry, table_variable);
		case SIZE: return vformat("%s = number in %s", store_in, table_variable);
		case KEYS: return vformat("%s = the names in %s", store_in, table_variable);
		case CLEAR: return vformat("Empty %s", table_variable);
		case ADD: {
			String amount = is_number(value) ? number(value) : value.stringify();
			if (!value_variable.is_empty()) {
				amount = value_variable;
			}
			return vformat("Add %s to %s in %s%s", amount, its_entry, table_variable,
					remove_at_nothing ? ", taken out at nothing" : "");
		}
		case KEYS_BY_VALUE_ASCENDING: return vformat("%s = the names in %s, smallest first", store_in, table_variable);
		case KEYS_BY_VALUE_DESCENDING: return vformat("%s = the names in %s, largest first", store_in, table_variable);
	}
	return String();
}

void SCDictionaryAction::_warn_not_a_table(SCMachineBase *m, int action_index, const Variant &held) {
	warn_wrong_kind(m, action_index, this, table_variable, held, "table", "a Dictionary");
}

void SCDictionaryAction::_warn_answer_lost(SCMachineBase *m, int action_index) {
	warn_answer_lost(m, action_index, this, choice_in_words(get_class_static(), "Operation", operation));
}
