// The input kinds; see the header.
#include "kinds/input/input.h"

#include "common/addon_script.h"
#include "world/input.h"

// ---- Event On Input ----

void SCEventOnInputAction::_bind_methods() {
	using K = SCEventOnInputAction;
	about<K>("Send an event when a key, a mouse button, a gamepad input or an input action is pressed, let go, held or "
			 "tapped twice. It can also keep how long the input has been held in a variable, so that a shot charges "
			 "while the button is down. It hears letters that are typed into a text box, too: pause the game, or go to "
			 "a state without it, while the player types.");
	setting<&K::input_action>(
			"What to watch. It can be a key, a mouse button, a gamepad input, an input action from Project Settings > "
			"Input Map, or Any Key or Button.");
	setting<&K::when>(choices<K::When>({{"JUST_PRESSED", "Just Pressed"}, {"JUST_RELEASED", "Just Released"},
							  {"PRESSED", "Pressed"}, {"DOUBLE_TAPPED", "Double Tapped"}, {"HELD_FOR", "Held For"}}),
			"When to send the event.");
	setting<&K::seconds>(SC::seconds(),
			"For Double Tapped, the most time between the two presses, whatever else is pressed in between. If right, "
			"left, right isn't to count, take Input Combo with right twice. Both presses count only while this state "
			"runs. Where the first one leads on, as from Stand to Walk, put this beside it in Stand, or into a state "
			"around both. For Held For, how long it must be held.")
			.shown_for<&K::when>({DOUBLE_TAPPED, HELD_FOR});
	setting<&K::only_while_inside>(
			"An area the player must stand inside for the press to count, as for a door that opens only from beside "
			"it. Empty counts the press anywhere.");
	setting<&K::event_name>("The event sent.");
	setting<&K::data>(anything(),
			"Value carried with the event, such as which key was pressed. A transition waiting for an event that "
			"carries a value can put it in a variable. Empty carries nothing.");
	setting<&K::data_variable>("Read the value to carry from this variable instead.");
	setting<&K::store_held_seconds_in>(
			"Store how long it has been held, in seconds, in this variable. It counts up while the input is down and "
			"keeps its value when it is let go. Empty stores nothing.");
	ClassDB::bind_method(D_METHOD("_notice_area", "m"), &K::_notice_area);
	ClassDB::bind_method(D_METHOD("_inside_check", "m", "index"), &K::_inside_check);
}

String SCEventOnInputAction::_summary() const {
	if (input_action.is_empty()) {
		return "Pick a key or button to watch";
	}
	String moment;
	switch (when) {
		case JUST_PRESSED: moment = "just pressed"; break;
		case JUST_RELEASED: moment = "just released"; break;
		case PRESSED: moment = "pressed"; break;
		case DOUBLE_TAPPED: moment = "double tapped"; break;
		case HELD_FOR: moment = vformat("held for %s s", number(seconds)); break;
		default: return "";
	}
	return vformat("%s %s%s sends %s", input_action, moment, only_while_inside.is_empty() ? "" : " beside it",
				   name_or_pick_one(event_name)) +
			carried_words(data, data_variable);
}

void SCEventOnInputAction::_notice_area(SCMachineBase *m) {
	static SCAddonScript layers("tallowmere_layers.gd");
	if (Node *area = node_of(m, only_while_inside)) {
		layers.call(SC_NAME("notice"), area, SC_NAME("player"));
	}
}

bool SCEventOnInputAction::_inside_check(SCMachineBase *m, int index) {
	Node *area = node_of(m, only_while_inside);
	if (!area) {
		complain(m, index,
				"Only While Inside names %s, and there is no node there, so the press never counts. Pick the area "
				"again.",
				only_while_inside);
		return false;
	}
	if (!area->has_method(SC_NAME("get_overlapping_bodies"))) {
		complain(m, index,
				"Only While Inside names %s, a %s, which nobody can stand inside, so the press never counts. Pick an "
				"Area2D or Area3D.",
				area->get_name(), area->get_class());
		return false;
	}
	// Who hides in a locker may have left the player's group for that. What has such an area itself always stands inside it.
	const Node *target = machine_target(m);
	const Node *hiding = target && !target->is_ancestor_of(area) ? target : nullptr;
	const Array bodies = area->call(SC_NAME("get_overlapping_bodies"));
	for (int64_t i = 0; i < bodies.size(); i++) {
		const Node *body = Object::cast_to<Node>(bodies[i].get_validated_object());
		if (body && (body == hiding || body->is_in_group(SC_NAME("player")))) {
			return true;
		}
	}
	return false;
}

// ---- Get Input Vector ----

void SCGetInputVectorAction::_bind_methods() {
	using K = SCGetInputVectorAction;
	about<K>("Put the direction the player is holding into a variable, from the arrow keys, WASD or a stick, so that "
			 "another action can move something by it. Up and Down only work together, and so do Left and Right: for a "
			 "ship that can't go back, don't clear Down, but pick a key there that nobody presses. It hears letters "
			 "that are typed into a text box, too: pause the game, or go to a state without it, while the player "
			 "types.");
	setting<&K::left_action>(
			"Going left, with a key, a mouse button, a gamepad push or an input action from the Input Map.");
	setting<&K::right_action>("Going right.");
	setting<&K::up_action>("Going forward, or up in a 2D game.");
	setting<&K::down_action>("Going back, or down in a 2D game.");
	setting<&K::store_in>(
			"The variable the direction goes into, as a flat direction from -1 to 1 each way. It keeps the last one "
			"when the state is left, so with Move Character in the state around, the player walks on, until Set "
			"Variable puts (0, 0) into it.");
	setting<&K::store_strength_in>("Also store the direction's length, 0 when nothing is held. Empty stores nothing.");
	setting<&K::keep_last_direction>(
			"Keep the last direction held when nothing is held any more, for aiming with a stick. Let go, and the aim "
			"stays where it was. The length stored is still 0 while nothing is held.");
	ClassDB::bind_method(D_METHOD("_warn_no_directions", "m", "index"), &K::_warn_no_directions);
}

String SCGetInputVectorAction::_summary() const {
	return vformat("%s = the direction held%s", store_in, keep_last_direction ? ", kept when let go" : "");
}

void SCGetInputVectorAction::_warn_no_directions(SCMachineBase *m, int index) {
	complain(m, index,
			" has no directions filled in, so nothing can ever be held. Fill in Left and Right, or Up and Down, or all "
			"four.");
}

// ---- Get Action Strength ----

void SCGetActionStrengthAction::_bind_methods() {
	using K = SCGetActionStrengthAction;
	about<K>("Put how far an input is pressed into a variable, from 0 to 1, such as how far a trigger is pulled or a "
			 "stick is pushed one way. For a key it is 1 while it is held and 0 when it is not.");
	setting<&K::input_action>(
			"What to read. It can be a key, a mouse button, a gamepad input or an input action from the Input Map.");
	setting<&K::store_in>("The variable the amount goes into, from 0 to 1.");
}

String SCGetActionStrengthAction::_summary() const { return vformat("%s = %s, 0 to 1", store_in, input_action); }

// ---- Input Combo ----

void SCInputComboAction::_bind_methods() {
	using K = SCInputComboAction;
	about<K>("Send an event when keys or buttons are pressed one after another, in order, each soon enough after the "
			 "one before, such as Down then Attack for a slide kick, or a fighting game's special move. Pressing "
			 "something else in between, or waiting too long, starts the combo again. So two players on one keyboard "
			 "break each other's combos. Each press may lead to a state of its own, such as a punch. What is pressed "
			 "during the punch counts only if the combo stands in a state around it. Of two combos that end alike, put "
			 "the longer one into a state around the other, or the shorter one may come.");
	setting<&K::inputs>(list_of(Variant::STRING_NAME), "The keys or buttons, in the order they must be pressed.");
	setting<&K::within_seconds>(SC::seconds(), "The most time allowed between one press and the next, in seconds.");
	setting<&K::event_name>("The event sent when the whole combo is done.");
}

String SCInputComboAction::_summary() const {
	if (inputs.is_empty()) {
		return "Pick the keys or buttons of the combo";
	}
	Script *script = input_script();
	const Dictionary constants = script ? script->get_script_constant_map() : Dictionary();
	PackedStringArray names;
	for (const Variant &input : inputs) {
		String name = input;
		for (const char *prefix : {"KEY", "PAD", "MOUSE"}) {
			name = name.trim_prefix(constants.get(prefix, String()));
		}
		names.push_back(name);
	}
	return vformat("%s sends %s", String(" then ").join(names), name_or_pick_one(event_name));
}
