// The Show Choices kind; see the header.
#include "kinds/ui/show_choices.h"

void SCShowChoicesAction::_bind_methods() {
	using K = SCShowChoicesAction;
	about<K>(
			"Put a button on the screen for each answer the player can choose, and send the event that goes with the "
			"one picked, such as \"Help the stranger\" or \"Walk on\", \"Buy\", \"Sell\" or \"Leave\". The buttons go "
			"into a box you provide, such as a VBoxContainer in the dialogue panel, so they look however you make them "
			"look, and they are taken away again once one is picked. The first is ready for the keyboard or a gamepad, "
			"so every kind of player can choose. To begin on another button, such as Leave, let Grab Focus follow a "
			"short Wait. The answers can also come from an Array variable, for choices only known while the game runs, "
			"such as the saves there are, the games opened lately, or what is in an inventory. After words that are "
			"typed out, offer the choices in the next state: the key that skips the typing would answer as well. The "
			"game goes on meanwhile, and the keys that choose move the player, too. Pause Game holds everybody, with "
			"the box under Keep Running Path.");
	setting<&K::box_path>(
			"The box the buttons go into, a VBoxContainer or HBoxContainer in your dialogue panel. Leave empty for "
			"Self.");
	setting<&K::choices>(list_of(Variant::STRING),
			"The answers, one to a row, in the order the buttons appear. {name} drops a variable's value in.");
	setting<&K::events>(
			list_of(Variant::STRING_NAME), "The event each answer sends, in the same order as the answers.");
	setting<&K::list_variable>(
			"Take the answers from this Array variable. The rows above are then ignored. One button for each item in "
			"it, in its order. An empty list shows no buttons and the state completes at once. To offer what "
			"is in an inventory, read it into the list with Get Property: type held under Property.");
	setting<&K::any_answer_event>(
			"Sent whichever answer is picked, as well as its own event, unless that event has already moved the "
			"machine on. With answers from a list, this is the one to wait for.");
	setting<&K::store_choice_in>(
			"The variable the number of the answer picked goes into, counting from 1. Empty stores nothing.");
	setting<&K::store_words_in>("The String variable the words of the answer picked go into. Empty stores nothing.");
	setting<&K::clear_the_box>(
			"Take away any buttons already in the box before putting these in, such as the last question's answers. "
			"Anything else in the box, and this Machine if it sits there, stays. Answers that are still waited for "
			"come back once these are gone.");
	setting<&K::row_button>(
			"Words for a small button at the end of each answer's row, such as Delete, Sell or Drop. Pressing it "
			"stores the answer as picking it would and sends Row Button Event in place of the answer's own events. "
			"Empty puts no button there.");
	setting<&K::row_button_event>(
			"Sent when a row's own button is pressed. Which answer it was goes into Store Choice In and Store Words "
			"In.");

	ClassDB::bind_method(D_METHOD("_warn_choices", "m", "index", "which", "held"), &K::_warn_choices);
}

String SCShowChoicesAction::_summary() const {
	if (!list_variable.is_empty()) {
		return vformat("Choose one of %s", list_variable);
	}
	return choices.is_empty() ? "Pick the answers to offer"
							  : "Choose: " + String(" / ").join(PackedStringArray(Array(choices)));
}

PackedStringArray SCShowChoicesAction::_events_sent() const {
	PackedStringArray sent;
	for (const Variant &event : events) {
		if (!String(event).is_empty()) {
			sent.push_back(event);
		}
	}
	return sent;
}

void SCShowChoicesAction::_warn_choices(SCMachineBase *m, int index, int which, const Variant &held) {
	switch (which) {
		case NO_BOX:
			complain(m, index,
					"there is no node at %s to put the answer buttons in, so none are shown. Pick a VBoxContainer or "
					"an HBoxContainer under Box.",
					name_in_line(box_path, "Self"));
			break;
		case NO_ANSWERS:
			complain(m, index,
					" has no answers to offer, so no buttons are shown. Type them under Choices, or pick an Array "
					"variable under List Variable.");
			break;
		case NOT_A_LIST:
			complain(m, index,
					"%s holds %s, not an Array, so no buttons are shown. Pick an Array variable under List Variable.",
					list_variable, kind_in_words(held));
			break;
		case LAYS_NOTHING_OUT:
			warn_once(m, index,
					vformat("%s lays nothing out, so the answer buttons lie on top of one another. Pick a "
							"VBoxContainer or an HBoxContainer under Box.",
							name_of(live_node(held))));
			break;
		default: break;
	}
}
