// The words of Text To Speech; see the header.
#include "kinds/audio/speech.h"

void SCTextToSpeechAction::_bind_methods() {
	using K = SCTextToSpeechAction;
	about<K>("Say words out loud in the computer's own voice. Think of a co-driver calling the corners, a narrator, a "
			 "guide telling the player where to go, or a menu read out for somebody who cannot see it well. No "
			 "recording is needed. The words can hold variables, so it can say a score or a name. The voice is the one "
			 "the computer speaks with, so it sounds different on a Mac and on Windows, and it does not go through the "
			 "game's sound buses. Set how loud it is here. A computer with no voice installed stays silent, and a "
			 "warning explains why.");
	setting<&K::text>(multiline(), "The words to say. Write {name} anywhere to drop a variable's value in.");
	setting<&K::text_variable>("Read the words from this variable instead, ignoring the box above.");
	setting<&K::language>(
			"The language of the voice, as two letters, such as en for English, fr for French or de for German. The "
			"first voice the computer has for it is used, or its own voice when it has none for that language.");
	setting<&K::volume>(
			range("0,100,1,hide_slider"), "How loud, from 0 for silent to 100 for as loud as the voice goes.");
	setting<&K::rate>(range("0.1,10,0.01,hide_slider"),
			"How fast the words come. 1 is normal, 1.5 is brisk, and 0.7 is slow and clear.");
	setting<&K::pitch>(
			range("0,2,0.01,hide_slider"), "How high the voice is. 1 is its own, less is deeper, and more is higher.");
	setting<&K::interrupt>(
			"Stop whatever is still being said first, so the new words are heard straight away. Off, they wait their "
			"turn.");
	setting<&K::wait_until_said>(
			"Hold the state until the words have all been said, as a narrator does before the story goes on. Off, the "
			"state carries on while they are spoken.");
	ClassDB::bind_method(D_METHOD("_warn_say", "m", "index", "which", "words"), &K::_warn_say);
	const StringName name = get_class_static();
	ClassDB::bind_static_method(name, D_METHOD("said_there_is_no_voice"), &K::said_there_is_no_voice);
	ClassDB::bind_static_method(name, D_METHOD("set_said_there_is_no_voice", "said"), &K::set_said_there_is_no_voice);
}

String SCTextToSpeechAction::_summary() const {
	return text_variable.is_empty() ? vformat("Say \"%s\"", text.strip_edges().replace("\n", " "))
									: vformat("Say [%s]", text_variable);
}

void SCTextToSpeechAction::_warn_say(SCMachineBase *m, int index, int which, const String &words) {
	if (!m) {
		return;
	}
	if (which == NO_WORDS) {
		complain(m, index, " has no words to say. Write them under Text.");
	} else if (which == NO_VOICE) {
		say_warning(vformat("Text To Speech on %s: this computer has no voice to speak with, so \"%s\" is not heard, "
							"and nothing it is given will be.",
				name_of(m), words));
	}
}

static bool there_is_no_voice = false;
bool SCTextToSpeechAction::said_there_is_no_voice() { return there_is_no_voice; }
void SCTextToSpeechAction::set_said_there_is_no_voice(bool said) { there_is_no_voice = said; }
