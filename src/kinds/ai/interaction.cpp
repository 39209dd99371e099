// The Interaction kind; see the header.
#include "kinds/ai/interaction.h"

#include "world/input.h"

void SCInteractionAction::_bind_methods() {
	using K = SCInteractionAction;
	about<K>("Use things by walking up to them and pressing a key, to open a chest, pull a lever, talk to a shopkeeper "
			 "or read a sign. Put it on the player. The nearest usable thing within reach shows a prompt, \"E to "
			 "open\", and pressing the key sends that thing's machine Used Event, USED, carrying who used it. The "
			 "thing does the rest in its own states, as a chest opens on USED. One action on the player takes the "
			 "place of an area, a hint and a key on every chest. Only something whose machine would do something with "
			 "USED just now is offered, so a chest already opened stops asking to be opened. Nothing hidden is: hide a "
			 "gate's picture, and not the gate, if it is to be shut again. Nor is what the player holds: light a "
			 "lantern in the hand with Event On Input. What the prompt says after the key comes "
			 "from the thing's own machine when it has a text variable called prompt, such as \"to open\". Otherwise "
			 "it comes from Prompt here. It reaches through walls, so keep Reach short in a house.");
	setting<&K::usable_group>("The group of what can be used, such as the chests, levers and doors." SC_JOIN_GROUP);
	setting<&K::reach>(distance(),
			"How near something must be to be used, from the middle of the player to its middle, in metres in 3D and "
			"pixels in 2D.");
	setting<&K::input_action>("The key or button that uses it.");
	setting<&K::used_event>(
			"The event sent to what is used, carrying who used it. A chest opens on USED, as it does when it is "
			"clicked on with Click To Move.");
	setting<&K::prompt>(
			"What the prompt says after the key, so \"to use\" shows as E to use. A thing whose own machine has a text "
			"variable called prompt says that instead, such as \"to open\". {name} drops a variable's value in.");
	setting<&K::prompt_path>(
			"A Label to write the prompt in, such as one on the screen, shown only while something is in reach. Leave "
			"empty for the words to float over the thing itself.");
	setting<&K::store_in>(
			"A Node variable holding the thing in reach, emptied while there is none. Empty keeps nothing.");
	ClassDB::bind_method(D_METHOD("_warn_interaction", "m", "index", "which", "body"), &K::_warn_interaction);
	ClassDB::bind_method(D_METHOD("_warn_no_machine", "m", "thing"), &K::_warn_no_machine);
}

TypedArray<StringName> SCInteractionAction::_optional_names() const { return Array::make(SC_NAME("store_in")); }

String SCInteractionAction::_summary() const {
	if (usable_group.is_empty()) {
		return "Pick what can be used";
	}
	return vformat("Use the nearest %s in reach with %s, sending %s", usable_group, name_or_pick_one(input_action),
			name_or_pick_one(used_event));
}

void SCInteractionAction::_warn_interaction(SCMachineBase *m, int index, int which, Node *body) {
	if (which == NO_BODY) {
		complain(m, index, " needs a 2D or 3D character to reach from, and %s is neither.",
				body ? name_of(body) : String("nothing"));
	} else if (which == NO_GROUP) {
		complain(m, index,
				"nothing is picked under Usable Group, so there is nothing to use. Pick the things that can be used, "
				"such as the chests.");
	} else {
		complain(m, index,
				"there is no Label at Prompt to show the prompt in. Pick a Label, or leave Prompt empty for words "
				"floating over what is in reach.");
	}
}

void SCInteractionAction::_warn_no_machine(SCMachineBase *m, Node *thing) {
	if (!thing) {
		return;
	}
	Script *inputs = input_script();
	const String key = inputs ? inputs->call(SC_NAME("key_name"), input_action) : Variant(input_action);
	warn_once_for(m, vformat("used without a machine:%d", thing->get_instance_id()),
			vformat("Interaction on %s: %s is in %s but has no machine, so pressing %s cannot tell it it was used. "
					"Give it a machine with a way out on %s.",
					name_of(m), name_of(thing), usable_group, key, used_event));
}
