// The kinds for text files; see the header.
#include "kinds/files/text_files.h"

#include "common/files.h"
#include "common/names.h"

#include <godot_cpp/variant/utility_functions.hpp>

static String file_in_line(const String &p_path) {
	return p_path.is_empty() ? not_picked() : resource_path(p_path).get_file();
}

// ---- Read File ----

void SCReadFileAction::_bind_methods() {
	using K = SCReadFileAction;
	about<K>(
			"Read a text file into a String variable, such as a list of names to pick from, the words of a letter or a "
			"sign, a level laid out in letters, or notes the player wrote with Write File. The whole file goes into "
			"the variable, line breaks and all. The file can be one of the game's own, picked from the project, or "
			"one the game wrote into its save folder. A plain name such as notes.txt is looked for there, in user://, "
			"where Write File puts it. A game's own .txt file is only packed into the finished game when the export "
			"is told to take it. In the export window, under Resources, add *.txt to the filters for files that are "
			"not resources. Without that the game reads it while you build it and finds nothing once it is exported.");
	setting<&K::file>(hinted(PROPERTY_HINT_FILE, "*.txt,*.json,*.csv,*.md,*.cfg,*.ini"),
			"The file to read. It can be one of the game's own, picked here, or a name such as notes.txt for one in "
			"the save folder. {name} drops a variable's value in.");
	setting<&K::store_in>("The String variable the file's words go into.");
	setting<&K::failed_event>(
			"Sent when there is no such file or it could not be read. Empty sends no event and prints a warning.");

	ClassDB::bind_method(D_METHOD("_warn_read", "m", "index", "which", "about"), &K::_warn_read);
}

String SCReadFileAction::_summary() const {
	return vformat("%s = the words in %s", name_or_pick_one(store_in), file_in_line(file));
}

void SCReadFileAction::_warn_read(SCMachineBase *m, int index, int which, const Variant &about) {
	switch (which) {
		case NO_STORE:
			complain(m, index,
					"Store In is empty, so the words would go nowhere. Pick a String variable under Store In.");
			break;
		case NOT_FOR_TEXT:
			complain(m, index,
					"%s holds %s, and a file holds text, so %s is left as it was. Store it in a String variable.",
					store_in, kind_in_words(about), store_in);
			break;
		case NOT_PICKED: complain(m, index, "there is no file picked to read. Pick one under File."); break;
		case NO_FILE: complain(m, index, "there is no file at %s.", about); break;
		default: complain(m, index, "%s could not be read.", about); break;
	}
}

// ---- Write File ----

void SCWriteFileAction::_bind_methods() {
	using K = SCWriteFileAction;
	about<K>(
			"Write words into a text file, or add them to its end. It can keep notes the player types in, a diary kept "
			"as the game goes, a log of each run's score, or a list to read back later with Read File. The file is "
			"made if it is not there yet. A plain name such as notes.txt goes into the game's save folder, user://, "
			"the one place a game may write on every computer it runs on. A full path, such as a folder the player "
			"picked with Choose Folder, is written where it points. The game's own files, in res://, are packed up "
			"and cannot be changed once the game is exported, so this never writes there. Use Save Game for "
			"variables, which keeps each kind of value as it was.");
	setting<&K::file>(
			"The file, such as notes.txt, kept in the game's save folder, or a full path, written where it points. "
			"{name} drops a variable's value in.");
	setting<&K::text>(
			"The words to write. {name} drops a variable's value in, and pressing Var writes the whole of a String "
			"variable.");
	setting<&K::mode>(choices<Mode>({{"WRITE", "Write"}, {"APPEND", "Append"}}),
			"Write replaces what the file held, and Append adds to its end.");
	setting<&K::new_line>("For Append, end the words with a new line, so each thing added gets its own line.")
			.shown_for<&K::mode>({APPEND});
	setting<&K::failed_event>(
			"Sent when the file could not be written. Empty sends no event, and the failure is printed as a warning.");

	ClassDB::bind_static_method(get_class_static(), D_METHOD("where", "named"), &K::where);
	ClassDB::bind_method(D_METHOD("_warn_write", "m", "index", "which", "path", "error"), &K::_warn_write);
}

String SCWriteFileAction::where(const String &named) {
	return sc_native_helper(SC_NAME("file_where"), Array::make(named));
}

String SCWriteFileAction::_summary() const {
	constexpr int LONGEST = 24;
	const String where = file_in_line(file);
	const String words = text.length() <= LONGEST ? text : text.left(LONGEST - 2) + String::utf8("…");
	if (mode == APPEND) {
		return !text.is_empty() ? vformat("Add \"%s\" to the end of %s", words, where)
				: new_line		? "Add a new line to the end of " + where
								: "Add nothing to " + where;
	}
	return text.is_empty() ? "Empty " + where : vformat("Write \"%s\" into %s", words, where);
}

void SCWriteFileAction::_warn_write(SCMachineBase *m, int index, int which, const String &path, int error) {
	if (which == NOT_NAMED) {
		complain(m, index, "there is no file named to write. Give it a name under File, such as notes.txt.");
	} else if (which == NOT_WRITTEN) {
		complain(m, index, "%s could not be written (%s).", path, UtilityFunctions::error_string(error).to_lower());
	} else {
		complain(m, index,
				"%s is one of the game's own files, which cannot be changed once the game is exported. Give a plain "
				"name such as %s instead, which goes in the game's save folder.",
				path, path.get_file());
	}
}

// ---- Change Text In File ----

void SCChangeTextInFileAction::_bind_methods() {
	using K = SCChangeTextInFileAction;
	about<K>("Change some words inside a text file on the computer. You could put the player's name into a letter, the "
			 "name they chose into a new project's settings, or a level's title into its notes. Every place the words "
			 "are found is changed.");
	setting<&K::file>(
			"The file. A plain name such as notes.txt is the one in the game's save folder, where Write File puts it. "
			"{name} drops a variable's value in.");
	setting<&K::find>("The words to look for, exactly as they are written in the file.");
	setting<&K::replace_with>("What to put in their place. {name} drops a variable's value in.");
	setting<&K::failed_event>(
			"Sent when the file could not be read or written, or the words were not in it. Empty sends nothing.");

	const StringName &self = get_class_static();
	ClassDB::bind_static_method(self, D_METHOD("change", "path", "find_words", "put"), &K::change);
	ClassDB::bind_static_method(self, D_METHOD("_problem_words", "which", "path", "find_words"), &K::_problem_words);
	ClassDB::bind_method(D_METHOD("_warn_change", "m", "index", "which", "path", "find_words"), &K::_warn_change);
}

String SCChangeTextInFileAction::change(const String &path, const String &find_words, const String &put) {
	const int result = sc_native_helper(SC_NAME("change_text_in_file"), Array::make(path, find_words, put));
	return _problem_words(result, path, find_words);
}

String SCChangeTextInFileAction::_problem_words(int which, const String &path, const String &find_words) {
	switch (which) {
		case DONE: return "";
		case NEEDS_BOTH: return "it needs a file and the words to look for.";
		case NO_FILE: return vformat("there is no file at %s.", path);
		case NOT_FOUND: return vformat("\"%s\" is not in %s.", find_words, path.get_file());
		default: return vformat("could not write to %s.", path);
	}
}

String SCChangeTextInFileAction::_summary() const {
	return vformat("In %s, change \"%s\" to \"%s\"", file_in_line(file), find, replace_with);
}

void SCChangeTextInFileAction::_warn_change(
		SCMachineBase *m, int index, int which, const String &path, const String &find_words) {
	warn_once(m, index, "Change Text In File: " + _problem_words(which, path, find_words));
}
