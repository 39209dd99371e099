// The condition kinds; see the header.
#include "conditions.h"

#include "../sc_input.h"
#include "../sc_native_actions.h"
#include "../sc_values.h"

#include <godot_cpp/classes/engine.hpp>

using namespace godot;

SC_KIND_CLASS(SCCompareCondition);
SC_KIND_CLASS(SCVariableCondition);
SC_KIND_CLASS(SCVariableChangedCondition);
SC_KIND_CLASS(SCStringCompareCondition);
SC_KIND_CLASS(SCChanceCondition);
SC_KIND_CLASS(SCTimeoutCondition);
SC_KIND_CLASS(SCInStateCondition);
SC_KIND_CLASS(SCSubStateFinishedCondition);
SC_KIND_CLASS(SCInputCondition);
SC_KIND_CLASS(SCCanSeeCondition);
SC_KIND_CLASS(SCTargetLostCondition);
SC_KIND_CLASS(SCDistanceCondition);
SC_KIND_CLASS(SCInRangeCondition);

// ---- Compare ----

void SCCompareCondition::_bind_methods() {
	using K = SCCompareCondition;
	about<K>("Compare two numbers, either of them a variable. Try health below 30, score at least 10, or the distance "
			 "stored by a raycast under 2.");
	setting<&K::first>("first", "The number on the left of the comparison. Type one in, or name a variable below.");
	setting<&K::first_variable>("first_variable", "Read the first number from this variable instead.");
	setting<&K::test>("test",
			choices<K::Test>({{"EQUALS", "Equals"}, {"NOT_EQUALS", "Not Equals"}, {"GREATER", "Greater"},
					{"GREATER_OR_EQUAL", "Greater Or Equal"}, {"LESS", "Less"}, {"LESS_OR_EQUAL", "Less Or Equal"}}),
			"How to compare them.");
	setting<&K::second>("second", "The number compared against. Type one in, or name a variable below.");
	setting<&K::second_variable>("second_variable", "Read the second number from this variable instead.");
}

String SCCompareCondition::_summary() const {
	static constexpr const char *symbols[] = {"==", "!=", ">", ">=", "<", "<="};
	const String a = first_variable.is_empty() ? number(first) : String(first_variable);
	const String b = second_variable.is_empty() ? number(second) : String(second_variable);
	return vformat("%s %s %s", a, test >= EQUALS && test <= LESS_OR_EQUAL ? symbols[test] : "", b);
}

// ---- Variable ----

void SCVariableCondition::_bind_methods() {
	using K = SCVariableCondition;
	about<K>("Compare one of the machine's variables with a value.");
	setting<&K::variable_name>("variable_name", "The variable to test.");
	setting<&K::test>("test",
			choices<K::Test>({{"EQUALS", "Equals"}, {"NOT_EQUALS", "Not Equals"}, {"GREATER", "Greater"},
					{"GREATER_OR_EQUAL", "Greater Or Equal"}, {"LESS", "Less"}, {"LESS_OR_EQUAL", "Less Or Equal"},
					{"IS_TRUE", "Is True"}, {"IS_FALSE", "Is False"}}),
			"How to compare it.");
	setting<&K::value>("value", anything(Variant::FLOAT), "What to compare it with. Ignored by Is True and Is False.");
}

String SCVariableCondition::_summary() const {
	if (is_text(value) && String(value).is_empty() && (test == EQUALS || test == NOT_EQUALS)) {
		return vformat(test == EQUALS ? "%s is empty" : "%s is not empty", variable_name);
	}
	switch (test) {
		case NOT_EQUALS: return vformat("%s != %s", variable_name, said(value));
		case GREATER: return vformat("%s > %s", variable_name, said(value));
		case GREATER_OR_EQUAL: return vformat("%s >= %s", variable_name, said(value));
		case LESS: return vformat("%s < %s", variable_name, said(value));
		case LESS_OR_EQUAL: return vformat("%s <= %s", variable_name, said(value));
		case IS_TRUE: return vformat("%s is true", variable_name);
		case IS_FALSE: return vformat("%s is false", variable_name);
		default: return vformat("%s == %s", variable_name, said(value));
	}
}

// ---- Variable Changed ----

void SCVariableChangedCondition::_bind_methods() {
	using K = SCVariableChangedCondition;
	about<K>(
			"True on the first check after a variable's value changes, such as a score going up, a target being "
			"replaced, or a flag being set by another machine. It watches only while its state is running. Coming into "
			"the state it takes the value as it is then, so a change made while the machine was in another state is "
			"not seen. To catch every change, ask it in a state that stays running, such as a parent state holding the "
			"others. Ask it every frame, with its Check on Every Frame. Asked once, it has nothing to compare with "
			"yet, and the answer is always no.");
	setting<&K::variable_name>("variable_name", "The variable to watch.");
}

String SCVariableChangedCondition::_summary() const { return vformat("%s changed in this state", variable_name); }

// ---- String Compare ----

void SCStringCompareCondition::_bind_methods() {
	using K = SCStringCompareCondition;
	about<K>("Compare a variable's text with something, such as a name, a password or a state reported by another "
			 "system.");
	setting<&K::variable_name>("variable_name", "The variable holding the text.");
	setting<&K::test>("test",
			choices<K::Test>({{"EQUALS", "Equals"}, {"NOT_EQUALS", "Not Equals"}, {"CONTAINS", "Contains"},
					{"STARTS_WITH", "Starts With"}, {"ENDS_WITH", "Ends With"}, {"IS_EMPTY", "Is Empty"}}),
			"How to compare it.");
	setting<&K::text>("text", "The text compared with. Ignored by Is Empty.");
	setting<&K::ignore_case>("ignore_case", "Ignore capital letters.");
	ClassDB::bind_method(D_METHOD("_warn_text", "m", "_which", "_node"), &K::_warn_text);
}

String SCStringCompareCondition::_summary() const {
	static constexpr const char *words[] = {"equals", "not equals", "contains", "starts with", "ends with"};
	if (test == IS_EMPTY) {
		return vformat("%s is empty", variable_name);
	}
	return vformat("%s %s \"%s\"", variable_name, test >= EQUALS && test < IS_EMPTY ? words[test] : "", text);
}

void SCStringCompareCondition::_warn_text(SCMachineBase *m, int which, Node *node) {
	say_warning(
			vformat("String Compare on %s has no variable picked, so it compares empty text. Pick the variable holding "
					"the text under Variable Name.",
					name_of(m)));
}

// ---- Chance ----

void SCChanceCondition::_bind_methods() {
	using K = SCChanceCondition;
	about<K>("A roll of the dice that is true on a percentage of the times it is asked. Give it an interval so it is "
			 "asked at a sensible pace, or it rolls every frame.");
	setting<&K::chance>("chance", range("0.0,1.0,0.01"), "How likely it is, from 0 for never to 1 for always.");
	setting<&K::once_per_visit>(
			"once_per_visit", "Only roll once per visit to the state. After that the answer stays the same.");
}

String SCChanceCondition::_summary() const { return vformat("%d%% chance", nearest_whole(chance * 100)); }

// ---- Timeout ----

void SCTimeoutCondition::_bind_methods() {
	using K = SCTimeoutCondition;
	about<K>("True once the state has been running for this long.");
	setting<&K::seconds>("seconds", SC::seconds(), "Seconds in the state before it says yes.");
	setting<&K::random_extra>("random_extra", SC::seconds(),
			"Up to this many extra seconds, picked at random each time the state is entered.");
}

String SCTimeoutCondition::_summary() const {
	return random_extra > 0 ? vformat("After %s to %s s", number(seconds), number(seconds + random_extra))
							: vformat("After %s s", number(seconds));
}

// ---- In State ----

void SCInStateCondition::_bind_methods() {
	using K = SCInStateCondition;
	about<K>("Is a machine in a state? A door that opens only while the switch's machine is in On, an enemy that only "
			 "attacks while the player's machine is in Vulnerable, a light that stays lit while this machine is in "
			 "Alarm. Leave Machine empty to ask about this machine. A state counts while anything inside it is running "
			 "too. A machine in Combat, and inside that in Attacking, is in Combat and in Attacking. A parallel state "
			 "running beside the others counts as well. A machine that is not running is in no state. Get State puts "
			 "the name of the state it is in into a variable instead.");
	setting<&K::machine_path>("machine_path",
			"The machine to ask about. It can be a Machine node, a node with one under it, or a node inside something "
			"with a machine, such as an enemy's hurtbox. Leave empty for this machine.");
	setting<&K::state_name>("state_name", "The state asked about, picked from the states of that machine's template.");
	ClassDB::bind_method(D_METHOD("_warn_in_state", "m", "which", "other"), &K::_warn_in_state);
}

String SCInStateCondition::_summary() const {
	return vformat("%s is in %s", name_in_line(machine_path, "This machine"), state_name);
}

void SCInStateCondition::_warn_in_state(SCMachineBase *m, int which, SCMachineBase *other) {
	if (which == 0) {
		say_warning(
				vformat("In State on %s: Machine points at no machine, so the answer is no. Pick a Machine, or a node "
						"with one under it.",
						name_of(m)));
		return;
	}
	String asked;
	if (other) {
		const Node *target = machine_target(other);
		asked = other == m ? String("this machine") : name_of(target ? target : other);
	}
	say_warning(
			vformat("In State on %s: %s has no state called %s, so the answer is always no. Pick the state from the "
					"list beside State Name.",
					name_of(m), asked, state_name.is_empty() ? String("(none picked)") : String(state_name)));
}

// ---- Sub State Finished ----

void SCSubStateFinishedCondition::_bind_methods() {
	using K = SCSubStateFinishedCondition;
	about<K>("True once the work inside this state is done. That means the sub state marked as an end state has been "
			 "reached and completed, or, when the state holds parallel states, every one of them has reached an end "
			 "state. Put it on a parent state to move on when everything inside it has completed.");
	setting<&K::require_own_actions>(
			"require_own_actions", "Also wait for the parent's own actions, like the FINISHED event does.");
}

String SCSubStateFinishedCondition::_summary() const { return "Sub states completed"; }

// ---- Input ----

void SCInputCondition::_bind_methods() {
	using K = SCInputCondition;
	about<K>("True while a key, a mouse button or a gamepad input is held, or on the frame it is pressed or released. "
			 "An input action from Project Settings > Input Map works the same way.");
	setting<&K::set_input_action, &K::get_input_action>("input_action",
			"What to watch. It can be a key, a mouse button, a gamepad input or an input action from Project "
			"Settings.");
	setting<&K::set_when, &K::get_when>("when",
			choices<K::When>(
					{{"PRESSED", "Pressed"}, {"JUST_PRESSED", "Just Pressed"}, {"JUST_RELEASED", "Just Released"}}),
			"Pressed while it is held down, or Just Pressed and Just Released only on the frame it changes. A stick "
			"direction counts as pressed from half way. An input action you made in the Input Map, used alone, keeps "
			"the Deadzone set there (0.5 suits a stick).");
	setting<&K::set_remembered_for, &K::get_remembered_for>("remembered_for", range("0.0,1.0,0.01,or_greater,suffix:s"),
			"Just Pressed only. A press this many seconds ago still counts, once, if no check has taken it yet. Press "
			"dash a moment before the dash before it ends, or jump a moment before landing, and it still happens. 0 "
			"counts only this frame's press.")
			.shown_for<&K::when>({JUST_PRESSED});
}

void SCInputCondition::set_input_action(const StringName &value) {
	input_action = value;
	remember_presses();
}

void SCInputCondition::set_when(int value) {
	when = value;
	remember_presses();
}

void SCInputCondition::set_remembered_for(double value) {
	remembered_for = value;
	remember_presses();
}

void SCInputCondition::remember_presses() {
	if (remembered_for <= 0 || when != JUST_PRESSED || Engine::get_singleton()->is_editor_hint()) {
		return;
	}
	if (Script *script = input_script()) {
		script->call(SC_NAME("remember_presses_of"), input_action);
	}
}

String SCInputCondition::_summary() const {
	static constexpr const char *words[] = {"pressed", "just pressed", "just released"};
	if (input_action.is_empty()) {
		return "Pick a key or button to watch";
	}
	const String line = vformat("%s %s", input_action, when >= PRESSED && when <= JUST_RELEASED ? words[when] : "");
	return when == JUST_PRESSED && remembered_for > 0 ? vformat("%s, or in the last %s s", line, number(remembered_for))
													  : line;
}

// ---- Can See ----

void SCCanSeeCondition::_bind_methods() {
	using K = SCCanSeeCondition;
	about<K>(
			"True while the character can actually see what it is dealing with, according to its Perception node. That "
			"means in range, inside the view cone, and not behind a wall. Tick Invert for \"it has lost sight of it\", "
			"the point where a chase turns into a search. It differs from Target Lost, because this goes false the "
			"instant sight is broken, while Target Lost waits to see whether sight comes back before it says "
			"anything.");
	setting<&K::body_path>(
			"body_path", "The character doing the seeing. Leave empty for Self, the node this Machine works on.");
	setting<&K::group>("group",
			"True only when what it sees is what is picked here. Whatever It Noticed accepts whatever the senses "
			"found.");
	setting<&K::store_seen_in>("store_seen_in",
			"Store what it can see in this variable, so the state can act on it. When nothing is seen it keeps the "
			"last one, so the last one seen is still known. Empty stores nothing.");
	ClassDB::bind_method(D_METHOD("_warn_can_see", "m", "_which", "body"), &K::_warn_can_see);
}

String SCCanSeeCondition::_summary() const {
	return group.is_empty() ? String("Can see something") : vformat("Can see a %s", group);
}

void SCCanSeeCondition::_warn_can_see(SCMachineBase *m, int which, Node *body) {
	say_warning(vformat("Can See on %s: %s has no Perception node, so it can never see anything. Add one under the "
						"character, or pick one that has one under Body.",
			name_of(m), body ? name_of(body) : name_in_line(body_path, "Self")));
}

// ---- Target Lost ----

void SCTargetLostCondition::_bind_methods() {
	using K = SCTargetLostCondition;
	about<K>("True when the character had something and cannot see it any more, and has not been able to for a moment. "
			 "This is what turns a chase into a search. The wait matters. Without it, a target stepping behind a "
			 "pillar for a tenth of a second would break off the chase. Give it half a second or so and only a real "
			 "disappearance counts.");
	setting<&K::body_path>("body_path", "The character. Leave empty for Self, the node this Machine works on.");
	setting<&K::out_of_sight_for>("out_of_sight_for", SC::seconds(),
			"How long it must have been out of sight, in seconds. A moment's worth stops a pillar breaking off a "
			"chase.");
	setting<&K::only_when_forgotten>("only_when_forgotten",
			"True only once it has given up altogether and forgotten, not while it is still remembering. The "
			"Perception node's Remember For decides when that is.");
	ClassDB::bind_method(D_METHOD("_warn_target_lost", "m", "which", "node"), &K::_warn_target_lost);
}

String SCTargetLostCondition::_summary() const {
	return only_when_forgotten ? String("It has given up") : vformat("Lost sight for %s s", number(out_of_sight_for));
}

void SCTargetLostCondition::_warn_target_lost(SCMachineBase *m, int which, Node *node) {
	if (which == 0) {
		say_warning(
				vformat("Target Lost on %s: %s has no Perception node, so it never has anything to lose. Add one under "
						"the character, or pick one that has one under Body.",
						name_of(m), node ? name_of(node) : name_in_line(body_path, "Self")));
	} else if (node) {
		warn_once_for(m, vformat("target_lost_%d", node->get_instance_id()),
				vformat("Target Lost on %s waits %s s out of sight, but its Perception forgets after %s s (Remember "
						"For), so it can never be true. Make Out Of Sight For shorter than Remember For, or tick Only "
						"When Forgotten.",
						name_of(m), number(out_of_sight_for), number(node->get(SC_NAME("remember_for")))));
	}
}

// ---- Distance ----

void SCDistanceCondition::_bind_methods() {
	using K = SCDistanceCondition;
	about<K>("True when another node, or the nearest member of a group, is within a distance of the node the Machine "
			 "works on.");
	setting<&K::to_node_path>("to_node_path", "Node to measure to. Empty uses the nearest member of the group below.");
	setting<&K::group>("group",
			"What to measure to when no node is given. It measures to the nearest of what is picked here, such as the "
			"player.");
	setting<&K::distance>(
			"distance", SC::distance(), "How close counts, in metres in a 3D game or pixels in a 2D one.");
	setting<&K::ignore_height>("ignore_height",
			"Measure along the ground in a 3D game, so a floor above does not count as far away. A 2D game ignores "
			"this.");
	setting<&K::store_in>("store_in",
			"Store the node found in this variable. When none is found it keeps the last one, so the last one near is "
			"still known. Empty stores nothing.");
	ClassDB::bind_method(D_METHOD("_warn_distance", "m", "_which", "origin"), &K::_warn_distance);
}

String SCDistanceCondition::_summary() const {
	return vformat("%s within %s", name_in_line(to_node_path, group), number(distance));
}

void SCDistanceCondition::_warn_distance(SCMachineBase *m, int which, Node *origin) {
	if (origin) {
		say_warning(
				vformat("Distance on %s: %s is a %s, which has no place in the world, so nothing is ever near it. Put "
						"the Machine on a 2D or 3D node.",
						name_of(m), origin->get_name(), origin->get_class()));
	}
}

// ---- In Range ----

void SCInRangeCondition::_bind_methods() {
	using K = SCInRangeCondition;
	about<K>(
			"How near the character is to what it is dealing with. Start attacking when close enough, back off when "
			"too close, or give up when something gets far enough away. Unlike the Distance condition, this asks about "
			"the Perception node's target, not a node you name. The same template works whoever it is chasing.");
	setting<&K::body_path>("body_path", "The character. Leave empty for Self, the node this Machine works on.");
	setting<&K::target_variable>(
			"target_variable", "Ask about whatever is in this variable instead of what the Perception node found.");
	setting<&K::closer_than>("closer_than", SC::distance(),
			"True when it is at least this close, in metres in a 3D game or pixels in a 2D one. Zero means no near "
			"limit.");
	setting<&K::closer_than_variable>("closer_than_variable", "Read the near limit from this variable instead.");
	setting<&K::but_further_than>("but_further_than", SC::distance(),
			"Also require it to be at least this far away, for a band between two distances, such as \"close, but not "
			"on top of me\". Zero means no far limit.");
	setting<&K::store_distance_in>("store_distance_in", "Store how far away it actually is.");
}

String SCInRangeCondition::_summary() const {
	return but_further_than > 0 ? vformat("Between %s and %s away", number(but_further_than), number(closer_than))
								: vformat("Within %s", number(closer_than));
}
