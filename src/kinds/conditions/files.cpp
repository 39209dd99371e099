// The condition about a file or a folder; see the header.
#include "kinds/conditions/files.h"

void SCFileExistsCondition::_bind_methods() {
	using K = SCFileExistsCondition;
	about<K>(
			"Is there a file or a folder at a place on the computer? Whether a save is there before offering Continue, "
			"whether the folder the player chose is empty, whether a program is where it should be before starting "
			"it.");
	setting<&K::path>({},
			"The place to look. A plain name such as notes.txt is looked for in the game's save folder, where Write "
			"File puts it. {name} drops a variable's value in.",
			{.setter = "set_file_path", .getter = "get_file_path"});
	setting<&K::what>(
			choices<K::What>({{"A_FILE", "A File"}, {"A_FOLDER", "A Folder"}, {"EITHER", "Either"}}), "What counts.");
}

String SCFileExistsCondition::_summary() const {
	static constexpr const char *words[] = {"A file", "A folder", "Something"};
	return vformat(
			"%s is at %s", what >= A_FILE && what <= EITHER ? words[what] : "", path.is_empty() ? not_picked() : path);
}
