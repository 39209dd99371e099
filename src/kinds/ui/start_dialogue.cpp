// The Start Dialogue kind; see the header.
#include "kinds/ui/start_dialogue.h"

#include "common/names.h"

void SCStartDialogueAction::_bind_methods() {
	using K = SCStartDialogueAction;
	about<K>("Play a dialogue in a Dialogue Box. Each line comes in turn, a letter at a time, with the player's "
			 "answers as buttons, until it ends. The state waits until then, so a transition on FINISHED, or on "
			 "Finished Event, goes on afterwards. Make a dialogue file with Create New > Resource > SCDialogue in the "
			 "FileSystem dock, and its Lines are written in the Inspector. An answer's check, event and variable "
			 "change are asked, sent and made on this machine, using its own variables and the game's global ones. To "
			 "count answers, let each send an event, and give this state two Sub States: one that waits for the event, "
			 "and one that adds to the number and leads back. The talk then goes on with Finished Event.");
	setting<&K::conversation>(resource("SCDialogue"), "The dialogue to play.");
	setting<&K::box_path>("The Dialogue Box to show it in. Leave empty for the one in the scene.");
	setting<&K::finished_event>("Sent when the dialogue ends. Empty sends nothing, and the state still completes.");
	setting<&K::hold_the_player_still>(
			"Keep the player where they are while the dialogue lasts. The node in the player group is paused until it "
			"ends, and its Hurt Box feels nothing. Where enemies hurt it by a script, let a Pause Game above this stop "
			"them, with the Dialogue Box under Keep Running Path. Of several players, that is the one who began it "
			"with Interaction. A mouse pointer held by the player's Mouse Look is shown meanwhile, so the answers can "
			"be clicked.");
	ClassDB::bind_method(D_METHOD("_warn_dialogue", "m", "index", "which", "there"), &K::_warn_dialogue);
}

String SCStartDialogueAction::_summary() const {
	String name = not_picked();
	if (conversation.is_valid()) {
		name = text_of(conversation->get(SC_NAME("display_name")));
		if (name.is_empty()) {
			name = conversation->get_path().get_file().get_basename().capitalize();
		}
	}
	return "Have dialogue " + name;
}

static Array listed_in(const Variant &p_object, const StringName &p_list) {
	const Object *object = live_object(p_object);
	const Variant listed = object ? object->get(p_list) : Variant();
	return listed.get_type() == Variant::ARRAY ? Array(listed) : Array();
}

PackedStringArray SCStartDialogueAction::_events_sent() const {
	PackedStringArray sent = SCMachineAction::_events_sent();
	const Array lines = listed_in(conversation, SC_NAME("lines"));
	for (const Variant &line : lines) {
		const Array answers = listed_in(line, SC_NAME("answers"));
		for (const Variant &answer : answers) {
			const Object *object = live_object(answer);
			const String event = object ? text_of(object->get(SC_NAME("send_event"))) : String();
			if (!event.is_empty() && !sent.has(event)) {
				sent.push_back(event);
			}
		}
	}
	return sent;
}

void SCStartDialogueAction::_warn_dialogue(SCMachineBase *m, int index, int which, Node *there) {
	switch (which) {
		case NO_DIALOGUE:
			complain(m, index, " has no dialogue to play%s.",
					conversation.is_valid() ? ", because it has no lines yet" : "");
			break;
		case NO_BOX_THERE:
			complain(m, index,
					"%s, so there is nowhere to show the dialogue. Pick a Dialogue Box under Box, or leave it empty "
					"for the one in the scene.",
					there ? name_of(there) + " is not a Dialogue Box"
						  : "there is no node at " + name_in_line(box_path, "Self"));
			break;
		case NO_BOX:
			complain(m, index,
					"there is no Dialogue Box in the scene to show it in. Add a child node SCDialogueBox to a "
					"CanvasLayer.");
			break;
		default: break;
	}
}
