// The kinds for drop-down lists and buttons; see the header.
#include "kinds/ui/buttons.h"

#include "common/names.h"

#include <godot_cpp/classes/option_button.hpp>

// ---- Option Button ----

void SCOptionButtonAction::_bind_methods() {
	using K = SCOptionButtonAction;
	about<K>("Fill, clear, read or set a drop-down list (Godot's OptionButton), such as the window sizes on an Options "
			 "page, the languages a game speaks, or Easy, Normal and Hard. Fill it as the page opens, pick the saved "
			 "choice with Select, and let Item Selected Event say when the player picks another. While its state runs, "
			 "each pick the player makes writes the variables below and sends Item Selected Event with the number of "
			 "the item picked. Select picks an item without sending it, so showing a saved choice is not taken for the "
			 "player choosing.");
	setting<&K::node_path>(hinted(PROPERTY_HINT_NODE_PATH_VALID_TYPES, "OptionButton"),
			"The OptionButton. Leave empty for Self, the node this Machine works on.");
	setting<&K::mode>(choices<K::Mode>({{"ADD_ITEMS", "Add Items"}, {"CLEAR", "Clear"},
							  {"GET_SELECTED", "Get Selected"}, {"SELECT", "Select"}}),
			"Add Items puts the items below into the list. Clear empties it, Get Selected stores which item is picked, "
			"and Select picks one.");
	setting<&K::items>(list_of(Variant::STRING), "For Add Items, the words of each item, top to bottom.")
			.shown_for<&K::mode>({ADD_ITEMS});
	setting<&K::clear_first>(
			"For Add Items, empty the list first, so filling it again as the page opens a second time does not list "
			"everything twice.")
			.shown_for<&K::mode>({ADD_ITEMS});
	setting<&K::selected>(range("-1,100,1,or_greater,hide_slider"),
			"For Select, the item to pick, counting from 0 at the top. -1 picks nothing. Use Selected Variable to pick "
			"the one a variable holds, such as a saved choice.")
			.shown_for<&K::mode>({SELECT});
	setting<&K::store_in>(
			"The variable the number of the picked item goes into, counting from 0 at the top, or -1 when nothing is "
			"picked. Written after the change, and each time the player picks one while this state runs. Empty stores "
			"nothing.");
	setting<&K::store_text_in>(
			"The variable the words of the picked item go into, such as \"1920 x 1080\". Written like the one above. "
			"Empty stores nothing.");
	setting<&K::item_selected_event>(
			"Sent each time the player picks an item while this state runs. It carries the number of the item. Empty "
			"sends nothing.");
	ClassDB::bind_method(
			D_METHOD("_warn_option", "m", "index", "which", "list", "variable", "now", "value"), &K::_warn_option);
}

TypedArray<StringName> SCOptionButtonAction::_optional_names() const {
	return Array::make(SC_NAME("store_in"), SC_NAME("store_text_in"), SC_NAME("item_selected_event"));
}

/// The first few of a long list.
String SCOptionButtonAction::first_items() const {
	constexpr int64_t SHORT_ENOUGH = 4, FIRST = 3;
	const PackedStringArray words = Array(items);
	return words.size() <= SHORT_ENOUGH
			? String(", ").join(words)
			: vformat("%s and %d more", String(", ").join(words.slice(0, FIRST)), words.size() - FIRST);
}

String SCOptionButtonAction::_summary() const {
	const String list = name_in_line(node_path);
	String line;
	if (mode == ADD_ITEMS) {
		if (items.is_empty()) {
			return "Pick some items to add to " + list;
		}
		line = vformat("%s %s with %s", clear_first ? "Fill" : "Add to", list, first_items());
	} else if (mode == CLEAR) {
		line = "Clear " + list;
	} else if (mode == GET_SELECTED) {
		const PackedStringArray stores = filled_in({store_in, store_text_in});
		if (stores.is_empty()) {
			return "Pick a variable for the item picked on " + list;
		}
		line = vformat("%s = the item picked on %s", String(" and ").join(stores), list);
	} else if (mode == SELECT) {
		line = selected == -1 ? "Select nothing on " + list : vformat("Select item %d on %s", selected, list);
	}
	return item_selected_event.is_empty() ? line : vformat("%s, a pick sends %s", line, item_selected_event);
}

void SCOptionButtonAction::_warn_option(SCMachineBase *m, int index, int which, Node *list, const StringName &variable,
		const Variant &now, const Variant &value) {
	if (which == NO_NODE) {
		complain(m, index, "there is no node at %s. Pick an OptionButton under Node.", name_in_line(node_path));
	} else if (which == DOES_NOT_FIT) {
		complain(m, index,
				"%s holds %s, and the pick is %s, so %s is left as it was. Store it in a variable of that kind.",
				variable, kind_in_words(now), kind_in_words(value), variable);
	} else if (!list) {
		return;
	} else if (which == NO_LIST) {
		complain(m, index, "%s is not an OptionButton, so it has no list of items. Pick an OptionButton under Node.",
				name_of(list));
	} else if (which == NO_ITEMS) {
		complain(m, index, "Items is empty, so nothing was added to %s. Type the items to add under Items.",
				name_of(list));
	} else if (which == NO_STORE) {
		complain(m, index,
				"Get Selected has nowhere to put the item picked on %s. Pick a variable under Store In or Store Text "
				"In, or an Item Selected Event.",
				name_of(list));
	} else if (const OptionButton *options = Object::cast_to<OptionButton>(list); options && which == NO_SUCH_ITEM) {
		const int count = options->get_item_count();
		complain(m, index, "%s has %d items, counted from 0, so item %d is not one of them. The last is %d.",
				name_of(list), count, selected, count - 1);
	}
}

// ---- Toggle Button ----

void SCToggleButtonAction::_bind_methods() {
	using K = SCToggleButtonAction;
	about<K>(
			"Read or set a button that stays on or off, such as a CheckBox or a CheckButton on an Options page, or any "
			"button with Toggle Mode on. Think of fullscreen, subtitles or invert the camera. The button shows the "
			"setting, and the events below say when the player turns it on or off. While its state runs, each time "
			"the player turns it on or off the variable below is written and the event for on or off is sent. Set and "
			"Toggle here change only what the button shows and send neither, so showing a saved setting is not taken "
			"for the player changing it.");
	setting<&K::node_path>(hinted(PROPERTY_HINT_NODE_PATH_VALID_TYPES, "BaseButton"),
			"The CheckBox, CheckButton or other button with Toggle Mode on. Leave empty for Self, the node this "
			"Machine works on.");
	setting<&K::mode>(choices<K::Mode>({{"GET", "Get"}, {"SET", "Set"}, {"TOGGLE", "Toggle"}}),
			"Get stores whether it is on. Set turns it on or off, as below, and Toggle turns it off when it is on and "
			"on when it is off.");
	setting<&K::button_pressed>(
			"For Set, ticked turns the button on and unticked turns it off. This is the button's own Button Pressed. "
			"Use Button Pressed Variable to show a bool variable, such as a saved setting.")
			.shown_for<&K::mode>({SET});
	setting<&K::store_in>(
			"The variable true or false goes into. It says whether the button is on, after the change, and again each "
			"time the player turns it on or off while this state runs. Empty stores nothing.");
	setting<&K::toggled_on_event>(
			"Sent when the player turns the button on while this state runs. Empty sends nothing.");
	setting<&K::toggled_off_event>(
			"Sent when the player turns the button off while this state runs. Empty sends nothing.");
	ClassDB::bind_method(D_METHOD("_warn_toggle", "m", "index", "which", "node", "now"), &K::_warn_toggle);
}

TypedArray<StringName> SCToggleButtonAction::_optional_names() const {
	return Array::make(SC_NAME("store_in"), SC_NAME("toggled_on_event"), SC_NAME("toggled_off_event"));
}

String SCToggleButtonAction::_summary() const {
	const String button = name_in_line(node_path);
	PackedStringArray parts;
	if (mode == SET) {
		parts.push_back(vformat("Turn %s %s", button_pressed ? "on" : "off", button));
	} else if (mode == TOGGLE) {
		parts.push_back(vformat("Turn %s on or off", button));
	} else if (mode != GET) {
		parts.push_back("");
	} else if (!store_in.is_empty()) {
		parts.push_back(vformat("%s = whether %s is on or off", store_in, button));
	} else if (toggled_on_event.is_empty() && toggled_off_event.is_empty()) {
		return vformat("Pick a variable for whether %s is on or off", button);
	} else {
		parts.push_back("Listen to " + button);
	}
	if (!toggled_on_event.is_empty()) {
		parts.push_back(vformat("on sends %s", toggled_on_event));
	}
	if (!toggled_off_event.is_empty()) {
		parts.push_back(vformat("off sends %s", toggled_off_event));
	}
	return String(", ").join(parts);
}

void SCToggleButtonAction::_warn_toggle(SCMachineBase *m, int index, int which, Node *node, const Variant &now) {
	if (which == NO_NODE) {
		complain(m, index, "there is no node at %s. Pick a CheckBox, a CheckButton or another button under Node.",
				name_in_line(node_path));
	} else if (which == NO_BUTTON && node) {
		complain(m, index, "%s is not a button, so it is never on or off. Pick a CheckBox or a CheckButton under Node.",
				name_of(node));
	} else if (which == SPRINGS_BACK && node) {
		complain(m, index,
				"%s springs back when it is let go, so it is never on or off. Use a CheckBox or a CheckButton, or tick "
				"Toggle Mode on %s.",
				name_of(node), name_of(node));
	} else if (which == NO_STORE && node) {
		complain(m, index,
				"Get has nowhere to put whether %s is on. Pick a bool variable under Store In, or a Toggled On or "
				"Toggled Off Event.",
				name_of(node));
	} else if (which == NOT_FOR_BOOLS) {
		complain(m, index,
				"%s holds %s, and whether a button is on is a bool, so %s is left as it was. Store it in a bool "
				"variable.",
				store_in, kind_in_words(now), store_in);
	}
}

// ---- Set Disabled ----

void SCSetDisabledAction::_bind_methods() {
	using K = SCSetDisabledAction;
	about<K>(
			"Grey a button out so it cannot be pressed, or make it pressable again. Think of a Continue button with no "
			"saved game to carry on from, a Buy button while the player has too little gold, or an Upgrade already "
			"bought. It works on any button, whether a Button, a CheckBox, a CheckButton or an OptionButton. Press "
			"Var beside Button Disabled to follow a bool variable, and set Run Mode to Every Frame to keep following "
			"it. The button then greys out and comes back by itself as the variable changes.");
	setting<&K::node_path>(hinted(PROPERTY_HINT_NODE_PATH_VALID_TYPES, "BaseButton"),
			"The button. Leave empty for Self, the node this Machine works on.");
	setting<&K::button_disabled>(
			"Ticked greys the button out so it cannot be pressed, and unticked makes it pressable again. This is the "
			"button's own Disabled.");
	setting<&K::store_in>(
			"The variable true or false goes into, saying whether the button is greyed out now, after the change. "
			"Empty stores nothing.");
	ClassDB::bind_method(D_METHOD("_warn_disabled", "m", "index", "which", "node", "now"), &K::_warn_disabled);
}

TypedArray<StringName> SCSetDisabledAction::_optional_names() const { return Array::make(SC_NAME("store_in")); }

PackedStringArray SCSetDisabledAction::_variables_to_watch() const {
	if (!repeats() || SCSetDisabledAction::_needs_every_tick()) {
		return PackedStringArray();
	}
	return filled_in(
			{from_variables.get("button_disabled", StringName()), from_variables.get("node_path", StringName())});
}

String SCSetDisabledAction::_summary() const {
	return vformat("%s %s", button_disabled ? "Disable" : "Enable", name_in_line(node_path));
}

void SCSetDisabledAction::_warn_disabled(SCMachineBase *m, int index, int which, Node *node, const Variant &now) {
	if (which == NO_NODE) {
		complain(m, index, "there is no node at %s. Pick a Button, a CheckBox or another button under Node.",
				name_in_line(node_path));
	} else if (which == NO_BUTTON) {
		complain(m, index,
				"%s is not a button, so it cannot be greyed out. Pick a Button, a CheckBox or another button under "
				"Node.",
				name_of(node));
	} else if (which == NOT_FOR_BOOLS) {
		complain(m, index,
				"%s holds %s, and whether a button is greyed out is a bool, so %s is left as it was. Store it in a "
				"bool variable.",
				store_in, kind_in_words(now), store_in);
	}
}
