// The words of Set Tree Parameter and Travel To; see the header.
#include "kinds/animation/trees.h"

#include "kinds/summary_parts.h"
#include "world/animation_trees.h"

static const char TREE_TEXT[] =
		"The AnimationTree. Leave empty for Self when it is one, or the first AnimationTree under "
		"Self, whatever it is called.";

// ---- Set Tree Parameter ----

void SCSetTreeParameterAction::_bind_methods() {
	using K = SCSetTreeParameterAction;
	about<K>("Set one of an AnimationTree's parameters. It can be a blend position that picks between walk and run by "
			 "speed, a blend amount that fades one layer over another, a condition that lets the tree's state machine "
			 "move on, or a OneShot, such as an attack or a hit reaction, played over whatever else is playing. A "
			 "Machine tells an animated character what is happening this way, and the tree works out which clip to "
			 "play. Pick the parameter from the list beside it, read from the tree itself, and Kind follows what it "
			 "holds.");
	setting<&K::tree_path>(TREE_TEXT);
	setting<&K::parameter>(
			"The parameter, picked from the tree's list. It is its path inside the tree without the \"parameters/\" in "
			"front, such as \"Locomotion/blend_position\", \"conditions/is_jumping\" or \"Attack/request\".");
	setting<&K::kind>(
			choices<K::Kind>({{"FLOAT", "Float"}, {"VECTOR2", "Vector 2"}, {"BOOL", "Bool"}, {"ONE_SHOT", "One Shot"}}),
			"What the parameter holds, set by itself when it is picked from the list. That is a float for a "
			"blend_amount or a BlendSpace1D's blend_position, a Vector2 for a BlendSpace2D's, a bool for a condition, "
			"or a OneShot's request.");
	setting<&K::value>("The number written, for a float.").shown_for<&K::kind>({FLOAT});
	setting<&K::value_variable>("Read the number from this variable instead, so it can follow the character's speed.")
			.shown_for<&K::kind>({FLOAT});
	setting<&K::direction>("The direction written, for a Vector2.").shown_for<&K::kind>({VECTOR2});
	setting<&K::direction_variable>("Read the direction from this variable instead.").shown_for<&K::kind>({VECTOR2});
	setting<&K::condition>(
			"For a condition, on lets the tree's transitions that wait for it be taken, and off holds them back.")
			.shown_for<&K::kind>({BOOL});
	setting<&K::request>(choices<K::Request>({{"FIRE", "Fire"}, {"ABORT", "Abort"}, {"FADE_OUT", "Fade Out"}}),
			"For a OneShot, Fire plays it over whatever else is playing, Abort stops it at once, and Fade Out lets it "
			"fade away.")
			.shown_for<&K::kind>({ONE_SHOT});
	setting<&K::wait_for_end>(
			"For a OneShot fired, finish only once it has played to its end, so a transition on FINISHED comes after "
			"the attack. Off finishes at once and lets it play.")
			.shown_if([](const K &k) { return k.kind == ONE_SHOT && k.request == FIRE; });
	setting<&K::smoothing>(range("0,30,0.01,or_greater,hide_slider"),
			"On Every Frame, ease toward the new value at this many units per second. 0 sets it at once. Once always "
			"sets it at once.")
			.shown_for<&K::kind>({FLOAT, VECTOR2});
	ClassDB::bind_method(D_METHOD("_warn_tree", "m", "index", "which", "tree", "held"), &K::_warn_tree);
	ClassDB::bind_static_method("SCSetTreeParameterAction", D_METHOD("kind_for", "path", "held"), &K::kind_for);
}

/// Designers see what the tree itself calls them.
void SCSetTreeParameterAction::_validate_property(PropertyInfo &p_property) const {
	if (p_property.name == SC_NAME("kind")) {
		p_property.hint_string = "float:0,Vector2:1,bool:2,OneShot:3";
	}
}

SCSetTreeParameterAction::Kind SCSetTreeParameterAction::kind_for(const String &path, const Variant &held) {
	switch (held.get_type()) {
		case Variant::BOOL: return BOOL;
		case Variant::VECTOR2: return VECTOR2;
		case Variant::INT: return path.ends_with("/request") ? ONE_SHOT : FLOAT;
		default: return FLOAT;
	}
}

bool SCSetTreeParameterAction::_uses_run_mode() const { return kind != ONE_SHOT; }
bool SCSetTreeParameterAction::_finishes_as_it_starts() const {
	return kind == ONE_SHOT ? request != FIRE || !wait_for_end : !repeats();
}
bool SCSetTreeParameterAction::_works_after_finishing() const {
	return kind != ONE_SHOT && SCMachineAction::_works_after_finishing();
}

String SCSetTreeParameterAction::_summary() const {
	const String place = on_node(tree_path);
	if (kind == ONE_SHOT) {
		const String word = choice_in_words(get_class_static(), "Request", request);
		const String shot = String(parameter).get_base_dir();
		return word.is_empty() ? word
							   : vformat("%s %s%s%s", word, shot.is_empty() ? String(parameter) : shot, place,
										 request == FIRE && wait_for_end ? ", and wait for its end" : "");
	}
	const StringName variable = kind == VECTOR2 ? direction_variable : kind == BOOL ? StringName() : value_variable;
	const String typed_in = kind == BOOL ? String(condition ? "true" : "false")
			: kind == VECTOR2			 ? Variant(direction).stringify()
										 : number(value);
	return vformat("%s = %s%s", parameter, variable.is_empty() ? typed_in : String(variable), place);
}

void SCSetTreeParameterAction::_warn_tree(SCMachineBase *m, int index, int which, Node *tree, const Variant &held) {
	static const char *const wanted[] = {"a bool, so it cannot be set on or off", "a Vector2", "a float"};
	if (which == NO_TREE) {
		complain(m, index, "there is no AnimationTree here to set. Pick one under Tree.");
	} else if (which == NO_PARAMETER && tree) {
		complain(m, index,
				"%s has no parameter called %s, so nothing changes. Pick one from the list beside Parameter.",
				tree->get_name(), parameter);
	} else if (which >= NOT_A_BOOL && which <= NOT_A_NUMBER) {
		warn_once_for(m, vformat("tree:%s", parameter),
				vformat("Set Tree Parameter on %s: %s holds %s, not %s. Pick Kind to match it, or pick the parameter "
						"again from the list.",
						name_of(m), parameter, kind_in_words(held), wanted[which - NOT_A_BOOL]));
	}
}

// ---- Travel To ----

void SCTravelToAction::_bind_methods() {
	using K = SCTravelToAction;
	about<K>("Move an AnimationTree's state machine to one of its states, the way you would tell a character to start "
			 "running or draw a weapon. The tree works out the blend between the two clips itself, so this is how a "
			 "Machine drives an animated character without touching the clips.");
	setting<&K::tree_path>(TREE_TEXT);
	setting<&K::state_machine>(
			"The state machine inside the tree, for a tree that holds several, such as Locomotion or UpperBody. When "
			"the tree's root is itself the state machine (the common case), it is found whatever this says, and this "
			"can be left empty.");
	setting<&K::animation_state>("The state to travel to, spelled as it is in the tree.");
	setting<&K::restart_if_playing>(
			"Start the state again from the beginning even when the tree is already on it. Off leaves a playing state "
			"alone.");
	setting<&K::wait_for_arrival>(
			"Finish only when the tree has arrived at the state. Off finishes at once and lets the blend happen in the "
			"background.");
	ClassDB::bind_method(D_METHOD("_warn_travel", "m", "index", "which", "node"), &K::_warn_travel);
	ClassDB::bind_static_method(
			"SCTravelToAction", D_METHOD("playback_of", "tree", "state_machine"), &travel_playback_of);
}

bool SCTravelToAction::_finishes_as_it_starts() const {
	return !wait_for_arrival && is_typed_in(SC_NAME("wait_for_arrival"));
}

String SCTravelToAction::_summary() const { return vformat("Play %s%s", animation_state, on_node(tree_path)); }

void SCTravelToAction::_warn_travel(SCMachineBase *m, int index, int which, Node *node) {
	const String machine = name_of(m);
	if (which == NO_TREE) {
		const String problem = tree_path.is_empty() ? String("there is no AnimationTree at or under Self")
				: node								? vformat("%s is not an AnimationTree", node->get_name())
					   : vformat("Tree points at %s, which is not there", name_in_line(tree_path));
		complain(m, index, "%s. Pick an AnimationTree under Tree.", problem);
	} else if (which == NO_STATE_MACHINE && node) {
		const String called = state_machine.is_empty() ? String() : vformat(" called %s", state_machine);
		complain(m, index,
				"%s has no state machine%s to travel in. Its root has to be an AnimationNodeStateMachine, or hold one. "
				"Pick its name under State Machine.",
				node->get_name(), called);
	} else if (which == NO_STATE_PICKED) {
		complain(m, index, " has no state to travel to. Pick one under Animation State.");
	} else if (which == NO_SUCH_STATE) {
		say_warning(vformat("Travel To on %s: the animation tree has no state called \"%s\", so nothing plays.",
				machine, animation_state));
	}
}
