// The kinds for text files: Read File, Write File and Change Text In File.
#pragma once

#include "kinds/kind.h"

// Puts all that a file says into a variable.
class SCReadFileAction : public SCMachineAction {
	SC_KIND(SCReadFileAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER, .needs_every_tick = When::NEVER)

public:
	/// What _warn_read has words for.
	enum Problem : int { NO_STORE, NOT_FOR_TEXT, NOT_PICKED, NO_FILE, NOT_READ };

	String file;
	StringName store_in = "text";
	StringName failed_event;

	String _summary() const override;
	void _warn_read(SCMachineBase *m, int index, int which, const Variant &about);
};

// Writes words into a file or adds them to its end.
class SCWriteFileAction : public SCMachineAction {
	SC_KIND(SCWriteFileAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER, .needs_every_tick = When::NEVER)

public:
	enum Mode : int { WRITE, APPEND };
	/// What _warn_write has words for.
	enum Problem : int { NOT_NAMED = 1, NOT_WRITTEN, OF_THE_GAME };

	String file = "notes.txt";
	String text;
	Mode mode = WRITE;
	bool new_line = true;
	StringName failed_event;

	/// For scripts: where a file of this name is written.
	static String where(const String &named);

	String _summary() const override;
	void _warn_write(SCMachineBase *m, int index, int which, const String &path, int error);
};

// Puts other words in the place of some, wherever a file has them.
class SCChangeTextInFileAction : public SCMachineAction {
	SC_KIND(SCChangeTextInFileAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	/// What came of a change.
	enum Result : int { DONE, NEEDS_BOTH, NO_FILE, NOT_FOUND, NOT_WRITTEN };

	String file;
	String find;
	String replace_with;
	StringName failed_event;

	/// For scripts: changes the file at once, and says in words why it couldn't.
	static String change(const String &path, const String &find_words, const String &put);
	static String _problem_words(int which, const String &path, const String &find_words);

	String _summary() const override;
	void _warn_change(SCMachineBase *m, int index, int which, const String &path, const String &find_words);
};
