// The kinds for folders and programs: Copy Folder, Move To Bin, Choose Folder and Run Program.
#pragma once

#include "kinds/kind.h"

// Copies a folder with all that is in it, while the game goes on.
class SCCopyFolderAction : public SCMachineAction {
	SC_KIND(SCCopyFolderAction, SCMachineAction, .uses_run_mode = false, .begins_once = true)

public:
	/// What came of a copy.
	enum Result : int {
		COPIED,
		NEEDS_BOTH,
		NO_FOLDER,
		ALREADY_THERE,
		INTO_ITSELF,
		FOLDER_NOT_MADE,
		FOLDER_NOT_OPENED,
		FILE_NOT_COPIED,
	};

	String from;
	String to;
	bool only_if_new = true;
	StringName done_event;
	StringName failed_event;
	StringName store_problem_in;

	/// For scripts: copies at once, and says in words why it couldn't.
	static String copy(const String &source, const String &target, bool only_if_new);
	static String _problem_words(int which, const String &about);

	String _summary() const override;
	void _warn_copy(SCMachineBase *m, int index, const String &problem);
};

// Moves a file or a folder to the computer's bin.
class SCMoveToBinAction : public SCMachineAction {
	SC_KIND(SCMoveToBinAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	enum Problem : int { NOT_NAMED = 1, NOTHING_THERE, PROTECTED, REFUSED, IN_USE };

	String path;
	StringName done_event;
	StringName failed_event;
	StringName store_problem_in;

	static String _problem_words(int which, const String &about);

	String _summary() const override;
	void _warn_bin(SCMachineBase *m, int index, const String &problem);
};

// Has the player choose a folder.
class SCChooseFolderAction : public SCMachineAction {
	SC_KIND(SCChooseFolderAction, SCMachineAction, .uses_run_mode = false)

public:
	String title = "Choose a folder";
	String start_in;
	StringName store_in;
	StringName chosen_event;
	StringName cancelled_event;

	String _summary() const override;
};

// Starts another program.
class SCRunProgramAction : public SCMachineAction {
	SC_KIND(SCRunProgramAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	String program;
	TypedArray<String> arguments;
	StringName started_event;
	StringName failed_event;

	static void set_start_process(const Callable &start);
	static Callable get_start_process();
	/// For scripts: the file to start for a path, which a Mac's app holds inside.
	static String program_at(const String &path);
	static String _bundle_of(const String &path);

	String _summary() const override;
	void _warn_run(SCMachineBase *m, int index, const String &path);
};
