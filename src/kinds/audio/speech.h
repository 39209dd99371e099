// The Text To Speech kind: has the computer say words out loud.
#pragma once

#include "kinds/kind.h"

class SCTextToSpeechAction : public SCMachineAction {
	SC_KIND(SCTextToSpeechAction, SCMachineAction, .uses_run_mode = false, .works_after_finishing = When::NEVER)

public:
	/// What _warn_say has words for.
	enum Problem : int { NO_WORDS, NO_VOICE };

	String text = "Hello";
	StringName text_variable;
	String language = "en";
	double volume = 80;
	double rate = 1;
	double pitch = 1;
	bool interrupt = true;
	bool wait_until_said = false;

	String _summary() const override;
	bool _finishes_as_it_starts() const override { return !wait_until_said; }
	void _warn_say(SCMachineBase *m, int index, int which, const String &words);

	/// For the whole game: a computer without a voice stays without one.
	static bool said_there_is_no_voice();
	static void set_said_there_is_no_voice(bool said);
};
