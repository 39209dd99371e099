// What the editor says about each class and each of its settings.
//
// A kind's texts stand beside its settings and come in as the kind is registered. Those of the classes that every
// machine is made of stand here. They are written in the engine's markup for class references.
#include "design/docs.h"

#include "common/name_map.h"
#include "design/editor_side.h"
#include "design/naming.h"
#include "design/settings.h"
#include "sc_action.h"

#include <cctype>

static constexpr SCDoc core_docs[] = {
		{"SCMachineAction", "",
				"One thing a state does. Actions run top to bottom while their state is active. Write your own by "
				"extending this. Export the settings you want, fill in [method _enter], [method _update] or [method "
				"_exit], and call [method SCMachineBase.finish] when the work is done so FINISHED can fire. After an "
				"await and in a signal's handler, call what [method SCMachineBase.finisher] gave you before, as the "
				"state may be another one. The same action resource is shared by every machine running the state, so "
				"anything that changes per machine belongs in [method SCMachineBase.slot], the private scratch record "
				"each action gets. Begin the script with [code]@tool[/code]: without it, the editor shows neither its "
				"summary nor the events that it sends."},
		{"SCMachineAction", "disabled", "Skip this action without deleting it."},
		{"SCMachineAction", "display_name", "Name shown on the state's action list. Empty uses the action's type."},
		{"SCMachineAction", "from_variables",
				"Settings read from one of the machine's variables while the game runs, as the setting's name to the "
				"variable's name. Picking a variable for a setting, further down in the inspector, writes one here: "
				"for Speed it is called Speed Variable. The value typed into that setting is left where it is and "
				"comes back when the variable is cleared. Never shown as a separate setting."},
		{"SCMachineAction", "run_mode",
				"Do the work once when the state is entered, or over and over while the state is active. Once suits "
				"setting a property, doing a sum or sending an event. Every Frame suits anything that has to follow "
				"something as it changes, like reading the keys being held or keeping a value in range. An action on "
				"Every Frame is never finished, so its state never sends FINISHED. Leave that state on another event. "
				"Actions that take time of their own, such as Wait or Move To, do not show this, because they always "
				"run until they are done."},
		{"SCMachineAction", "update_interval",
				"Seconds between repeats. On Every Frame, how often the work is done again. On an action that takes "
				"time, such as Move To, it is how often it moves on, so a big number makes movement jump in steps. "
				"Zero repeats every frame. Raise it only when the work is expensive."},
		{"SCMachineAction", "wait_for_previous",
				"Only run once the action above this one in the list has finished. One on Every Frame never does."},
		{"SCMachineCondition", "",
				"A yes or no question, asked by a Check action in a state. Is the player near? Has the state run for "
				"two seconds? Is a variable above a number? Write your own by extending this and filling in [method "
				"_check]. Begin its script with [code]@tool[/code], as an action's."},
		{"SCMachineCondition", "can_rest",
				"True for a question that can answer [method _rest_signals] at all, so a Check asking any other every "
				"frame does not ask it that too, every frame."},
		{"SCMachineCondition", "display_name", "Name shown on the transition row. Empty uses the condition's type."},
		{"SCMachineCondition", "from_variables",
				"Settings read from one of the machine's variables while the game runs, as the setting's name to the "
				"variable's name. They work the same as an action's, and are pressed the same way. See [member "
				"SCMachineAction.from_variables]."},
		{"SCMachineCondition", "invert",
				"Ask the question the other way round, so yes becomes no and no becomes yes. Use it for \"is not "
				"touching the ground\" and the like. It turns round the answer kept in Store In as well, which "
				"swapping the two events cannot do."},
		{"SCMachineCondition", "wait_for_actions", "Only ask once every action in the state has finished."},
		{"SCMachine", "",
				"The TallowMere visual state machine, which you can put on any node. Drop it under a door, a lift, an "
				"enemy, a camera or the scene root, give it a template, and it runs that template. That means a state, "
				"whatever is nested inside it, and every parallel state it holds, each running its actions and "
				"watching its transitions. Actions act on [member target]. That is the parent node, unless [member "
				"target_path] says otherwise. One template can then work on many nodes. Transitions fire on a named "
				"event as soon as it is sent, and a state that finishes all of its actions sends FINISHED to itself."},
		{"SCMachine", "autostart",
				"Start running as soon as the scene runs. Off leaves it waiting until another machine starts it, with "
				"Enable Machine set to Start."},
		{"SCMachine", "debug_log",
				"Print state changes and events to the Output panel, with what they carry, and whether nothing leads "
				"on with them."},
		{"SCMachine", "handed_values",
				"Values put into the machine's variables as it starts, over the template's own starting values. This "
				"is how a Run Template action hands its variables in."},
		{"SCMachine", "initial_state", "The state to start in when no template is set."},
		{"SCMachine", "measured_physics_usec",
				"The part of [member measured_usec] spent in the physics step, so a frame's share can be worked out "
				"when frames and physics steps do not come one for one."},
		{"SCMachine", "measured_usec", "Microseconds spent inside machines since the count was last reset."},
		{"SCMachine", "measuring",
				"Measuring the time machines take, for a performance overlay or report. Off unless something turns it "
				"on, and then only the outermost call is timed, so an event sent from inside an action is not counted "
				"twice."},
		{"SCMachine", "physics_tick",
				"Run the machine in the physics step. When off, it runs in the frame step. Turn it on when most of "
				"what the machine does moves a body. Actions that must run in the physics step, such as Apply Force or "
				"Raycast, are sent there whatever this says. You will rarely need to change it. For \"run after "
				"everything else\", the way a following camera should, raise this node's Process Priority, or its "
				"Physics Priority for a machine on Physics Process and for the actions that run in the physics step."},
		{"SCMachine", "starting_values",
				"This machine's own starting values for its template's variables, over the template's. For example, "
				"one Target template can be worth 10 points on one node and 50 on another. Set under Starting Values "
				"in the Machine's Inspector. A variable not named here starts as the template says."},
		{"SCMachine", "states", "States when no template is set, for a machine built by hand in the Inspector."},
		{"SCMachine", "target", "The node actions act on. It is [member target_path], or else the parent."},
		{"SCMachine", "target_path",
				"The node this Machine's actions work on, which they call Self. Leave empty for the node the Machine "
				"sits under. It counts as the machine comes into the game, so a script sets it before [method "
				"Node.add_child]."},
		{"SCMachine", "template",
				"The template this machine runs. Its states and variables are taken every time the machine starts, so "
				"editing the file changes every machine using it."},
		{"SCMachine", "values", "Values by name, started from the variable list and changed by actions."},
		{"SCMachine", "variables", "Variables when no template is set."},
		{"SCMachineTemplate", "",
				"A whole machine saved as a file, with its states, the one it starts in and its variables. Put one on "
				"any number of Machine nodes, and editing the file changes all of them. Pick nodes while a machine is "
				"selected, not in a template that was opened by itself: there, the editor writes their paths from the "
				"scene's root, and machines look from themselves."},
		{"SCMachineTemplate", "carries_over",
				"Carry this machine on into the next scene. When Change Scene goes somewhere else, its variables, the "
				"stats its gear and potions change, and the inventories on its node go with it, to the machine running "
				"this same template there. The player keeps their health, gold, level, pack and sword from the village "
				"into the cave and back. Where several share a template, each gets their own by their node's name, so "
				"give each player of a split screen another one. What belongs to somebody who isn't in a scene waits "
				"for one that has them, or goes to somebody new. Scenes left behind are remembered too, so beaten "
				"enemies stay beaten. In their _ready, your scripts still find those by name, but in no group. The "
				"numbers and flags that they keep in variables of their own are forgotten. Keep them in a machine's "
				"variables or, for things of the scenes left behind, in metadata ([method Object.set_meta]). "
				"A scene without the player, such as a title, ends the journey, and so does a script that goes to "
				"another scene by itself: players begin anew, and so do the levels. Put the player into a map, a film "
				"or a game over, too, hidden or with Process Mode Disabled. A player who dies has to stay as well: "
				"hide them until the scene is left. Once the last one is destroyed, the journey is over. What comes "
				"along counts before Starting Values. Everybody begins the next scene in their first state, and what "
				"they hold with Carry stays behind, so put it down before, or note it in a variable. What they have "
				"taken by Reparent stays behind, too, and is theirs again as they come back: where a variable takes it "
				"along, remove the thing itself. Their variables forget nodes on the way: make those global that hold "
				"nodes, also in a list. Whoever has no "
				"health left has it back there as it starts, companions too. Tick this as well for what shows the "
				"player's things, such as a bar with what is in the bag."},
		{"SCMachineTemplate", "description", "What this machine does."},
		{"SCMachineTemplate", "display_name", "What this template is called, for whoever reads it."},
		{"SCMachineTemplate", "events",
				"The events this template knows about. Declaring one lets you say what it means and make it global, "
				"and offers its name wherever an event is picked."},
		{"SCMachineTemplate", "initial_state", "The state the machine starts in."},
		{"SCMachineTemplate", "loop_increment_limit",
				"How many states a machine running this template may enter in one run of moves before it decides its "
				"states lead round in a circle with nothing to wait for, and stops with a message naming the state. "
				"Each event arriving from outside starts a fresh count, so a hundred kills in one frame are not a "
				"circle. Fifty is plenty for any template. Raise it only for one that really does pass through that "
				"many states in one go, such as one that draws a card again until it fits."},
		{"SCMachineTemplate", "notes",
				"Notes and groups drawn behind the states in the graph. They change nothing about how the machine "
				"runs. They are there for whoever reads it next."},
		{"SCMachineTemplate", "states", "Every top-level state. Nested states belong to their parent."},
		{"SCMachineTemplate", "variables", "Variables every machine using this template starts with."},
		{"SCMachineState", "",
				"One state of a machine, with the actions it runs while active, the transitions that leave it, and any "
				"states nested inside it."},
		{"SCMachineState", "actions", "What the state does while active, run top to bottom on their own intervals."},
		{"SCMachineState", "graph_color",
				"Colour of the box's title band and its arrows. Transparent uses the default."},
		{"SCMachineState", "graph_position", "Where the state's box sits in the graph."},
		{"SCMachineState", "is_end_state",
				"Marks a nested state as the end of its parent's work. Reaching it with its actions done tells the "
				"parent its work has completed. Without one, the parent never sends FINISHED."},
		{"SCMachineState", "parallel_states",
				"Sets of states that run side by side inside this state, each with its own states and its own current "
				"state. They are for when a thing does two things at once, such as blinking while spinning, or "
				"animating while listening. They all stop when this state is left. Beside them, this state's Sub "
				"States never run. Put those into one more parallel state."},
		{"SCMachineState", "pause_here",
				"While testing the game from the editor, hold the game the moment the machine arrives here. The "
				"Debugger panel shows the machine, its state and its values, and its Continue button (F12) lets the "
				"game go on. It does nothing in a finished game."},
		{"SCMachineState", "run_facts",
				"What a running machine found out about this state's actions the first time it entered it, shared by "
				"every machine running the state. Not saved."},
		{"SCMachineState", "start_sub_state", "The nested state entered first. Empty uses the first in the list."},
		{"SCMachineState", "state_name",
				"The state's name. Transitions name their destination, so every state in a machine needs its own."},
		{"SCMachineState", "sub_states",
				"States nested inside this one. While this state runs, one of these runs underneath it and gets each "
				"event first. This state takes an event only when the one inside did not. Both hear the same keys: let "
				"Escape send the same event in both, such as back, and in the pages of a pause menu it goes back one "
				"at a time. This state's FINISHED waits until the one inside is done and has Is End State ticked, so a "
				"time limit takes a Check with a Timeout condition. They never run in a state that has Parallel "
				"States. Put them into one more of those."},
		{"SCMachineState", "transitions", "Ways out of the state, asked in order. The first one that fires wins."},
		{"SCMachineParallelState", "",
				"A set of states running side by side with others inside one state. A state with parallel states runs "
				"every one of them at the same time while it is active. Think of a lamp that blinks while its fan "
				"spins, a level that counts down while its doors work on their own, or a menu that animates while it "
				"listens for a key. Each parallel state is a little machine, with its own states and its own current "
				"state. They all stop when the state holding them is left."},
		{"SCMachineParallelState", "parallel_name", "Name shown in the list, for example Blinking or Spinning."},
		{"SCMachineParallelState", "start_state",
				"The state this parallel state starts in. Empty uses the first in the list."},
		{"SCMachineParallelState", "states",
				"The states in this parallel state. They are separate from the other parallel states' states. A "
				"transition to one of those ends what runs over there, and the state that it comes from runs on."},
		{"SCMachineTransition", "",
				"How a state is left. A named event arrives and the machine goes to the state named here. A question "
				"about the world, such as a distance or a timer, is asked by a Check action in the state, which sends "
				"the event. The state it leads to is named, so states can point at each other without their files "
				"loading each other."},
		{"SCMachineTransition", "event",
				"The event that takes this transition. It can be FINISHED, sent by a state when every action has "
				"finished, or any name an action (a Check, Send Event, Event On Signal...) or another machine sends. "
				"The node this machine works on sends some by itself. An area sends body_entered and body_exited, a "
				"button pressed, and a character with a Hurt Box HURT and DIED. The floor and the walls are bodies, "
				"too, so an area that touches them gets body_entered at once. Give them a layer of their own that "
				"isn't in the area's Collision Mask. The machine's Debug Log tells who came."},
		{"SCMachineTransition", "graph_position",
				"Where this transition's box sits when it floats as a global transition inside a parent state."},
		{"SCMachineTransition", "store_data_in",
				"The variable the value this event carries goes into, as the transition is taken, so the state it "
				"leads to can use it. Leave it empty for an event that carries none. Those that do are written down "
				"under Events in the template with something under Carries, or are the system's own, such as "
				"body_entered."},
		{"SCMachineTransition", "to_state",
				"Name of the state to go to. Must match a state in the machine. One that runs already is passed over, "
				"and nothing is stored, unless the transition is its own. So give the state in which a unit walks a "
				"transition to itself, and the unit takes its next order on the way. A state can't lead to the one "
				"that it lies inside of: let it lead to the first state in there instead. Only to begin all of it "
				"anew, with its own actions, lead to a state beside it whose FINISHED leads back."},
		{"SCMachineEvent", "",
				"An event this template knows about, written down. Events themselves are only names (any action can "
				"send one and any transition can wait for one), but declaring one has its name offered wherever an "
				"event is picked, and lets you say what it means. You can also make it [b]global[/b], and then every "
				"machine in the game hears it, not only the one that sent it."},
		{"SCMachineEvent", "carries",
				"A value this event carries with it, such as the points a pickup is worth. A transition waiting for it "
				"can put the value in a variable, so the state it leads to can use it."},
		{"SCMachineEvent", "data_description", "What the value means."},
		{"SCMachineEvent", "data_name", "What the value is called, for example \"Points\"."},
		{"SCMachineEvent", "description", "What this event means and when it is sent."},
		{"SCMachineEvent", "event_name",
				"The event's name. Actions send it and transitions wait for it under exactly this name, so spelling "
				"counts."},
		{"SCMachineEvent", "is_global",
				"Every machine in the game hears this one, not only the machine that sent it. It is for the handful of "
				"things everything cares about, such as the game being paused, the player dying or a level ending."},
		{"SCMachineVariable", "",
				"A named value a machine carries. Actions read and write it, and conditions test it."},
		{"SCMachineVariable", "default_value",
				"What the value starts as when the machine starts. Its type is the variable's type."},
		{"SCMachineVariable", "description", "What this variable is for."},
		{"SCMachineVariable", "holds_resource",
				"A Resource variable, holding a file from the FileSystem such as an item, a scene or a picture. Not "
				"shown as a setting, because the variable's kind says it."},
		{"SCMachineVariable", "is_global",
				"One value for the whole game, kept from scene to scene, such as a score, lives, coins or what the "
				"player carries. Every machine with a global variable of this name shares it, so writing it in one is "
				"seen in all of them. It starts at its starting value the first time any machine uses it. Nodes belong "
				"to "
				"their scene, also in a list: another scene begins with its own, and has them again when the player "
				"comes "
				"back. So count what is collected in several scenes in a number, or in a list of names."},
		{"SCMachineVariable", "items_are",
				"What this list's items are. Values are typed in, as a number, true or false, a place as 1, 2, 3, or "
				"words. Nodes are picked from the scene, such as the markers a guard walks between. Files are picked "
				"from the FileSystem, such as items or sounds."},
		{"SCMachineVariable", "name", "The name actions and conditions use."},
		{"SCMachineVariable", "never_above",
				"The highest this number can go. It can be a number such as 100, or the name of another float or int "
				"variable such as max_health, so health can never be more than max_health. Leave it empty for no "
				"limit."},
		{"SCMachineVariable", "never_below",
				"The lowest this number can go, as a number such as 0 or the name of another float or int variable. "
				"Leave it empty for no limit."},
		{"SCMachineVariable", "share", "How far up it starts, for At A Share. 50 starts half full."},
		{"SCMachineVariable", "starting_node",
				"The node this variable holds as the machine starts, picked from the scene. It is kept as the way to "
				"it from the machine, so every machine running this template finds its own. Empty holds nothing until "
				"the game puts a node in it."},
		{"SCMachineVariable", "starts",
				"What it starts at, which can be its Starting Value, Full, or At A Share of the way up to its Never "
				"Above."},
		{"SCMachineNote", "",
				"A box drawn behind the states in the graph. It is a note to whoever reads the template next, and a "
				"way to group the states that belong together. On its own it is a comment, a titled box with a few "
				"lines in it saying why this corner of the machine works the way it does. Drag states onto it and it "
				"becomes a group. It remembers which states it holds, moves them with it, and shrinks to fit them."},
		{"SCMachineNote", "color", "The colour the box is tinted. A group of states reads best in something quiet."},
		{"SCMachineNote", "fits_its_states",
				"Shrink to fit whatever states are inside it. Off, it stays the size you dragged it to."},
		{"SCMachineNote", "graph_position", "Where the box sits in the graph. Moved by dragging it."},
		{"SCMachineNote", "graph_size",
				"How big the box is. Changed by dragging its corner, unless it is shrinking to fit the states it "
				"holds."},
		{"SCMachineNote", "holds",
				"The names of the states inside it. Filled in as you drag states onto the box, and they then move with "
				"it."},
		{"SCMachineNote", "level",
				"The state this box belongs beside. It is empty for the template's top level, or the name of the "
				"parent state whose insides it is drawn on, followed by › and the parallel state's name when it is "
				"drawn inside one of that state's parallel states."},
		{"SCMachineNote", "text",
				"What you want the next person to know. Leave it empty for a group that is only a heading."},
		{"SCMachineNote", "title", "The heading across the top of the box."},
};

using Docs = SCNameTable<SCNameTable<const char *>>;

static Docs &docs() {
	static Docs &all = *[] {
		Docs *made = new Docs();
		for (const std::span<const SCDoc> part : {std::span<const SCDoc>(core_docs), method_docs}) {
			for (const SCDoc &doc : part) {
				(*made)[doc.class_name][doc.member] = doc.text;
			}
		}
		return made;
	}();
	return all;
}

void add_doc(const StringName &p_class, const StringName &p_setting, const char *p_text) {
	docs()[p_class][p_setting] = p_text;
}

static const char *find_doc(const StringName &p_class, const StringName &p_setting) {
	const auto of_class = docs().find(p_class);
	if (of_class == docs().end()) {
		return nullptr;
	}
	const auto found = of_class->second.find(p_setting);
	return found == of_class->second.end() ? nullptr : found->second;
}

// ---- For the editor's tooltips and its help ----

/// How many letters stand between two stars here, as in *were*.
static size_t stressed_letters(const char *p_text) {
	size_t count = 0;
	while (*p_text == '*' && std::isalpha((unsigned char)p_text[count + 1])) {
		count++;
	}
	return count > 0 && p_text[count + 1] == '*' ? count : 0;
}

static void add_escaped(std::string &r_xml, const char *p_text) {
	for (; *p_text; p_text++) {
		if (const size_t letters = stressed_letters(p_text)) {
			r_xml += "[i]" + std::string(p_text + 1, letters) + "[/i]";
			p_text += letters + 1;
			continue;
		}
		switch (*p_text) {
			case '<': r_xml += "&lt;"; break;
			case '&': r_xml += "&amp;"; break;
			default: r_xml += *p_text;
		}
	}
}

/// Those that serve the add-on's scripts alone. Without any text, the editor would ask its reader to write one for the
/// engine. It leaves out what begins with an underscore, and what reads or writes a setting.
static PackedStringArray untold_methods(const StringName &p_class, const SCNameTable<const char *> &p_texts) {
	PackedStringArray accessors, untold;
	for (const Variant &each : Array(ClassDB::class_get_property_list(p_class, true))) {
		const String name = Dictionary(each)["name"];
		accessors.append_array({"set_" + name, "get_" + name});
	}
	for (const Variant &each : Array(ClassDB::class_get_method_list(p_class, true))) {
		const String name = Dictionary(each)["name"];
		if (!name.begins_with("_") && !accessors.has(name) && !p_texts.contains(vformat("%s()", name))) {
			untold.push_back(name);
		}
	}
	return untold;
}

static constexpr const char *HOW_INPUTS_ARE_WRITTEN =
		" Write a key as in Key: F5, and one input or another as in Key: E or Pad: Start.";

std::string docs_as_xml() {
	std::string xml;
	const auto utf8 = [](const String &p_text) { return std::string(p_text.utf8().get_data()); };
	const auto method = [&utf8](const String &p_name, const std::string &p_words) {
		return "<method name=\"" + utf8(p_name) + "\"><description>" + p_words + "</description></method>";
	};
	for (const auto &[class_name, texts] : docs()) {
		std::string members, methods, signals;
		xml += "<class name=\"" + utf8(class_name) + "\">";
		for (const auto &[name, text] : texts) {
			std::string words;
			add_escaped(words, text);
			if (name.is_empty()) {
				xml += "<description>" + words + "</description>";
			} else if (name.ends_with("()")) {
				methods += method(String(name).trim_suffix("()"), words);
			} else if (ClassDB::class_has_signal(class_name, name)) {
				signals += "<signal name=\"" + utf8(name) + "\"><description>" + words + "</description></signal>";
			} else {
				members += "<member name=\"" + utf8(name) + "\" type=\"\">" + words +
						(names_input_action(name) ? HOW_INPUTS_ARE_WRITTEN : "") + "</member>";
			}
		}
		if (!texts.contains("")) {
			xml += "<description>What runs the states of each [SCMachine].</description>";
		}
		for (const String &name : untold_methods(class_name, texts)) {
			methods += method(name, "For the add-on's own scripts.");
		}
		xml += "<methods>" + methods + "</methods><members>" + members + "</members><signals>" + signals +
				"</signals></class>";
	}
	return xml;
}

// ---- Questions ----

String SCMachineAction::doc_of(const StringName &class_name, const StringName &setting) {
	// A setting is described once, on the class that declares it. What a class is, only the class itself says.
	for (StringName each = class_name; ClassDB::class_exists(each); each = ClassDB::get_parent_class(each)) {
		if (const char *text = find_doc(each, setting)) {
			return String::utf8(text);
		}
		if (setting.is_empty()) {
			break;
		}
	}
	return String();
}
