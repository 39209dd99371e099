// The kinds for folders and programs; see the header.
#include "kinds/files/folders.h"

#include "common/names.h"
#include "common/unloading.h"

static String path_or_pick_one(const String &p_path) { return p_path.is_empty() ? not_picked() : p_path; }

// ---- Copy Folder ----

void SCCopyFolderAction::_bind_methods() {
	using K = SCCopyFolderAction;
	about<K>("Copy a folder and everything in it to somewhere else on the computer, for example a starter project into "
			 "the place the player chose, a set of levels into their own folder, or a backup of their saves. Nothing "
			 "already there is ever written over unless you say so.");
	setting<&K::from>("The folder to copy. {name} drops a variable's value in.");
	setting<&K::to>("Where the copy goes, as the new folder's own path. {name} drops a variable's value in.");
	setting<&K::only_if_new>(
			"Only copy when nothing is at To yet. Unticked, files already there are written over and the rest are "
			"left.");
	setting<&K::done_event>("Sent once everything is copied.");
	setting<&K::failed_event>("Sent when it could not be done. Empty sends nothing.");
	setting<&K::store_problem_in>("The String variable that says, in plain words, why it could not be done.");

	const StringName &self = get_class_static();
	ClassDB::bind_static_method(self, D_METHOD("copy", "source", "target", "only_if_new"), &K::copy);
	ClassDB::bind_static_method(self, D_METHOD("_problem_words", "which", "about"), &K::_problem_words);
	ClassDB::bind_method(D_METHOD("_warn_copy", "m", "index", "problem"), &K::_warn_copy);
}

String SCCopyFolderAction::copy(const String &source, const String &target, bool only_if_new) {
	const Array result = sc_native_helper(SC_NAME("copy_folder"), Array::make(source, target, only_if_new));
	return result.size() < 2 ? String() : _problem_words(result[0], result[1]);
}

String SCCopyFolderAction::_problem_words(int which, const String &about) {
	switch (which) {
		case COPIED: return "";
		case NEEDS_BOTH: return "it needs both a folder to copy and a place to put it.";
		case NO_FOLDER: return vformat("there is no folder at %s.", about);
		case ALREADY_THERE: return vformat("there is already something at %s.", about);
		case INTO_ITSELF: return "a folder cannot be copied into itself.";
		case FOLDER_NOT_MADE: return vformat("could not make the folder %s.", about);
		case FOLDER_NOT_OPENED: return vformat("could not open %s.", about);
		default: return vformat("could not copy %s.", about);
	}
}

String SCCopyFolderAction::_summary() const {
	return vformat("Copy %s to %s", path_or_pick_one(from), path_or_pick_one(to));
}

void SCCopyFolderAction::_warn_copy(SCMachineBase *m, int index, const String &problem) {
	warn_once(m, index, "Copy Folder: " + problem);
}

// ---- Move To Bin ----

void SCMoveToBinAction::_bind_methods() {
	using K = SCMoveToBinAction;
	about<K>("Move a file or a folder, and everything in it, to the computer's Bin (the Recycle Bin on Windows), for "
			 "example a save the player deletes, or a whole game in a launcher. It can be taken back out of the Bin by "
			 "hand, but not by the game. The top of a drive, the home folder, the Documents folder and the game's own "
			 "folder are never moved.");
	setting<&K::path>(
			"The file or folder to move, a whole path such as {game_path}, or one inside user://. {name} drops a "
			"variable's value in.");
	setting<&K::done_event>("Sent once it is in the Bin.");
	setting<&K::failed_event>("Sent when it could not be moved. Empty sends nothing.");
	setting<&K::store_problem_in>("The String variable that says, in plain words, why it could not be moved.");

	ClassDB::bind_static_method(get_class_static(), D_METHOD("_problem_words", "which", "about"), &K::_problem_words);
	ClassDB::bind_method(D_METHOD("_warn_bin", "m", "index", "problem"), &K::_warn_bin);
}

String SCMoveToBinAction::_problem_words(int which, const String &about) {
	switch (which) {
		case 0: return "";
		case NOT_NAMED: return "it needs a file or folder to move.";
		case NOTHING_THERE: return vformat("there is nothing at %s.", about);
		case PROTECTED: return vformat("%s is never moved to the Bin, as it holds far more than one thing.", about);
		case IN_USE:
			return vformat("%s is open in %s. Close it there first, then try again.",
					about.get_slice("\n", 0).get_file(), about.get_slice("\n", 1));
		default:
			return vformat("the computer would not move %s to the Bin. It may be open somewhere else, or not yours to "
						   "move.",
					about);
	}
}

String SCMoveToBinAction::_summary() const { return vformat("Move %s to the Bin", path_or_pick_one(path)); }

void SCMoveToBinAction::_warn_bin(SCMachineBase *m, int index, const String &problem) {
	warn_once(m, index, "Move To Bin: " + problem);
}

// ---- Choose Folder ----

void SCChooseFolderAction::_bind_methods() {
	using K = SCChooseFolderAction;
	about<K>("Ask the player to choose a folder on their computer, with the computer's own folder window. It might be "
			 "where to keep a new project, where to save a screenshot or where their pictures are. The state waits "
			 "until they choose one or close the window, and the folder's path goes into a variable.");
	setting<&K::title>("The words along the top of the window.");
	setting<&K::start_in>(
			"The folder the window opens on. {name} drops a variable's value in. Empty opens where the computer last "
			"was.");
	setting<&K::store_in>("The String variable the chosen folder's path goes into.");
	setting<&K::chosen_event>("Sent when a folder is chosen. Empty sends nothing. The state completes either way.");
	setting<&K::cancelled_event>("Sent when the window is closed with nothing chosen.");
}

String SCChooseFolderAction::_summary() const {
	return vformat("%s = a folder the player chooses", name_or_pick_one(store_in));
}

// ---- Run Program ----

/// What starts programs in a test.
static Callable &start_process() {
	static Callable *const start = new Callable;
	return *start;
}
SC_AT_UNLOADING(start_process) { start_process() = Callable(); }

void SCRunProgramAction::_bind_methods() {
	using K = SCRunProgramAction;
	about<K>("Start another program on the computer and carry on. A launcher can open the game it launches, or a tool "
			 "can open an editor on the file it just made. The program runs by itself. This game does not wait for it "
			 "and keeps running. Computers and phones differ. It works on Windows, Mac and Linux, and does nothing on "
			 "a phone or in a web browser.");
	setting<&K::program>(
			"The program to start, as its path on the computer. {name} drops a variable's value in. On a Mac, an app "
			"(its name ends .app) is started the way double-clicking it would.");
	setting<&K::arguments>(list_of(Variant::STRING),
			"What to hand the program as it starts, one to a row, such as a file to open. {name} drops a variable's "
			"value in.");
	setting<&K::started_event>("Sent once the program has started.");
	setting<&K::failed_event>(
			"Sent when it could not be started, because there is nothing at that path or the computer refused.");
	documented<K>("start_process",
			"For tests only. When set, it is called with the program and what it is handed in place of starting "
			"anything, and gives back a process number (0 or less for refused), so a test can see what would be "
			"started without a window opening. The compiled core reads it each time a program is started.");

	const StringName &self = get_class_static();
	ClassDB::bind_static_method(self, D_METHOD("set_start_process", "start"), &K::set_start_process);
	ClassDB::bind_static_method(self, D_METHOD("get_start_process"), &K::get_start_process);
	ClassDB::bind_static_method(self, D_METHOD("program_at", "path"), &K::program_at);
	ClassDB::bind_static_method(self, D_METHOD("_bundle_of", "path"), &K::_bundle_of);
	ClassDB::bind_method(D_METHOD("_warn_run", "m", "index", "path"), &K::_warn_run);
}

void SCRunProgramAction::set_start_process(const Callable &start) { start_process() = start; }
Callable SCRunProgramAction::get_start_process() { return start_process(); }

String SCRunProgramAction::program_at(const String &path) {
	return sc_native_helper(SC_NAME("program_at"), Array::make(path));
}
String SCRunProgramAction::_bundle_of(const String &path) {
	return sc_native_helper(SC_NAME("bundle_of"), Array::make(path));
}

String SCRunProgramAction::_summary() const {
	return "Run " + (program.is_empty() ? not_picked() : program.get_file());
}

void SCRunProgramAction::_warn_run(SCMachineBase *m, int index, const String &path) {
	warn_once(m, index,
			vformat("Run Program: could not start %s.", path.is_empty() ? String("a program with no path") : path));
}
