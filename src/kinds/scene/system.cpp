// The System kind; see the header.
#include "kinds/scene/system.h"

#include "common/names.h"

void SCSystemAction::_bind_methods() {
	using K = SCSystemAction;
	about<K>("The things a game asks of the computer or phone it runs on. It can open a web page (the studio's site, a "
			 "store page), copy text for the player to paste, know today's date and the time for a daily reward, know "
			 "what it runs on, so a phone shows touch buttons and a computer does not, open a file with the computer's "
			 "own program, and find the player's folders.");
	setting<&K::ask>(choices<Ask>({{"OPEN_WEB_PAGE", "Open Web Page"}, {"COPY_TEXT", "Copy Text"},
							 {"PASTE_TEXT", "Paste Text"}, {"DATE_AND_TIME", "Date And Time"}, {"OS_NAME", "Os Name"},
							 {"OPEN_A_FILE", "Open A File"}, {"WHERE_A_FOLDER_IS", "Where A Folder Is"}}),
			"What to do.");
	setting<&K::text>(
			"The web page's address, for Open Web Page. The text, for Copy Text. The file or folder, for Open A File. "
			"{name} drops a variable's value in.")
			.shown_for<&K::ask>({OPEN_WEB_PAGE, COPY_TEXT, OPEN_A_FILE});
	setting<&K::folder>(choices<Folder>({{"WHERE_THE_GAME_IS", "Where The Game Is"}, {"DOCUMENTS", "Documents"},
								{"DESKTOP", "Desktop"}, {"DOWNLOADS", "Downloads"}, {"USER_DATA", "User Data"}}),
			"Which folder, for Where A Folder Is.")
			.shown_for<&K::ask>({WHERE_A_FOLDER_IS});
	setting<&K::store_in>(
			"The variable the answer goes into. That is the pasted text, the date as text such as 2026-09-13, or "
			"windows, mac, linux, android, ios or web. Empty stores nothing.")
			.shown_if([](const K &k) { return k.ask != OPEN_WEB_PAGE && k.ask != COPY_TEXT && k.ask != OPEN_A_FILE; });
	setting<&K::store_time_in>(
			"For Date And Time, the variable the time goes into, as text such as 14:05. Empty stores nothing.")
			.shown_for<&K::ask>({DATE_AND_TIME});
	setting<&K::store_extra_in>(
			"For Date And Time, the variable the day of the week goes into, as text such as Sunday. For OS Name, true "
			"or false for whether it has a touch screen. Empty stores nothing.")
			.shown_for<&K::ask>({DATE_AND_TIME, OS_NAME});

	ClassDB::bind_static_method(get_class_static(), D_METHOD("runs_on"), &K::runs_on);
	ClassDB::bind_static_method(get_class_static(), D_METHOD("folder_path", "which"), &K::folder_path);
	ClassDB::bind_method(D_METHOD("_warn_system", "m", "index", "which", "place"), &K::_warn_system);
}

String SCSystemAction::runs_on() { return sc_native_helper(SC_NAME("system_runs_on"), Array()); }
String SCSystemAction::folder_path(Folder which) {
	return sc_native_helper(SC_NAME("system_folder_path"), Array::make((int64_t)which));
}

String SCSystemAction::_summary() const {
	switch (ask) {
		case OPEN_WEB_PAGE: return "Open " + (text.is_empty() ? String("a web page") : text);
		case COPY_TEXT: return "Copy \"" + text + "\"";
		case PASTE_TEXT: return vformat("%s = the text copied", store_in);
		case OS_NAME: return vformat("%s = what the game runs on", store_in);
		case OPEN_A_FILE:
			return vformat(
					"Open %s with the computer's own program", text.is_empty() ? String("a file") : text.get_file());
		case WHERE_A_FOLDER_IS: {
			static const char *const folders[] = {
					"the game", "Documents", "the Desktop", "Downloads", "the game's save folder"};
			return folder < WHERE_THE_GAME_IS || folder > USER_DATA
					? String()
					: vformat("%s = where %s is", store_in, folders[folder]);
		}
		default: return vformat("%s = today's date", store_in);
	}
}

void SCSystemAction::_warn_system(SCMachineBase *m, int index, int which, const String &place) {
	warn_once(m, index,
			which == NO_ADDRESS ? vformat("System on %s: there is no web page to open. Give its address under Text, "
										  "such as example.com.",
										  name_of(m))
								: vformat("System: there is nothing to open at %s.",
										  place.is_empty() ? String("an empty path") : place));
}
