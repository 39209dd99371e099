// What an Options menu offers; see the header.
#include "kinds/scene/options.h"

#include "common/names.h"

#include <godot_cpp/classes/translation_server.hpp>

// ---- Screen Settings ----

void SCScreenSettingsAction::_bind_methods() {
	using K = SCScreenSettingsAction;
	about<K>("What an Options menu does to the screen, which covers fullscreen or a window, the window's size, and "
			 "V-Sync. It can also put how the screen is set now into variables, so a menu's checkboxes start out "
			 "showing the truth. Pair it with Save Game to keep the player's choices for next time. While the game "
			 "runs inside the editor's own Game tab the window cannot go fullscreen or change size. Run it in its own "
			 "window to see those.");
	setting<&K::change>(
			choices<Change>({{"NOTHING", "Nothing"}, {"FULLSCREEN", "Fullscreen"}, {"WINDOWED", "Windowed"},
					{"TOGGLE_FULLSCREEN", "Toggle Fullscreen"}, {"WINDOW_SIZE", "Window Size"}, {"V_SYNC", "V Sync"}}),
			"What to change.");
	setting<&K::window_size>("The window's size, in pixels, for Window Size.").shown_for<&K::change>({WINDOW_SIZE});
	setting<&K::v_sync_on>("On keeps the picture in step with the screen, which stops tearing. Off lets the game draw "
						   "as fast as it can. For V-Sync.")
			.shown_for<&K::change>({V_SYNC});
	setting<&K::store_fullscreen_in>("The variable true or false goes into, saying whether the game is fullscreen now, "
									 "after the change. Empty stores nothing.");
	setting<&K::store_v_sync_in>("The variable true or false goes into, saying whether V-Sync is on now, after the "
								 "change. Empty stores nothing.");

	ClassDB::bind_static_method(get_class_static(), D_METHOD("is_fullscreen"), &K::is_fullscreen);
}

bool SCScreenSettingsAction::is_fullscreen() {
	return sc_native_helper(SC_NAME("screen_settings_is_fullscreen"), Array());
}

String SCScreenSettingsAction::_summary() const {
	switch (change) {
		case FULLSCREEN: return "Go fullscreen";
		case WINDOWED: return "Show in a window";
		case TOGGLE_FULLSCREEN: return "Switch fullscreen on or off";
		case WINDOW_SIZE:
			return vformat(
					String::utf8("Window size %d × %d"), whole_number(window_size.x), whole_number(window_size.y));
		case V_SYNC: return v_sync_on ? "V-Sync on" : "V-Sync off";
		default: return "Read the screen settings";
	}
}

// ---- Get Screen Size ----

void SCGetScreenSizeAction::_bind_methods() {
	using K = SCGetScreenSizeAction;
	about<K>("Put the size of the screen into Vector2 variables, in pixels. It gives how wide and how tall the part of "
			 "the game that can be seen is, to place things at its edges (enemies coming in just off the right side, a "
			 "pickup kept inside the screen, a banner across the middle), and how big the window is. The visible area "
			 "is measured the way the game draws it. With the project's stretch settings on, it keeps the size the "
			 "game was made for while the window grows and shrinks. The window's size is in the screen's own pixels. "
			 "On Every Frame both keep up as the window is resized.");
	setting<&K::store_in>("The Vector2 variable the size of the visible game area goes into. X is how wide and Y how "
						  "tall. Empty stores nothing.");
	setting<&K::store_window_size_in>(
			"The Vector2 variable the size of the window goes into, in the screen's own pixels. Empty stores nothing.");

	ClassDB::bind_method(
			D_METHOD("_warn_screen_size", "m", "index", "which", "variable", "now"), &K::_warn_screen_size);
}

TypedArray<StringName> SCGetScreenSizeAction::_optional_names() const {
	return Array::make(SC_NAME("store_window_size_in"));
}

String SCGetScreenSizeAction::_summary() const {
	const String window = vformat("%s = the window size", store_window_size_in);
	if (store_in.is_empty() && !store_window_size_in.is_empty()) {
		return window;
	}
	String screen = vformat("%s = the screen size", store_in);
	return store_window_size_in.is_empty() ? screen : screen + ", " + window;
}

void SCGetScreenSizeAction::_warn_screen_size(
		SCMachineBase *m, int index, int which, const StringName &variable, const Variant &now) {
	if (which == NO_STORE) {
		complain(m, index,
				"Store In and Store Window Size In are both empty, so the sizes go nowhere. Pick a Vector2 variable "
				"under Store In.");
	} else {
		complain(m, index,
				"%s holds %s, and a size is a Vector2, so %s is left as it was. Store it in a Vector2 variable.",
				variable, kind_in_words(now), variable);
	}
}

// ---- Set Language ----

void SCSetLanguageAction::_bind_methods() {
	using K = SCSetLanguageAction;
	about<K>("Change the language the game is shown in, from the translations the project has, or step on to the next "
			 "one, as a language button in an Options menu does. Every label, button and Set Text line that has a "
			 "translation follows at once, but a line with a {variable} only when its Set Text is on Every Frame. The "
			 "translations themselves are added in Project Settings, under Localization.\nA game begins in the "
			 "computer's language each time. To keep the player's choice, store its short name, have Save Game keep "
			 "that, and set the language again when the game starts. The computer's own may name a country, too, such "
			 "as fr_CA, so ask with Starts With.");
	setting<&K::change>(choices<Change>({{"TO_THE_LANGUAGE", "To The Language"}, {"TO_THE_NEXT_ONE", "To The Next One"},
								{"NOTHING", "Nothing"}}),
			"What to change.");
	setting<&K::language>("The language, for To The Language, such as en for English or fr for French.")
			.shown_for<&K::change>({TO_THE_LANGUAGE});
	setting<&K::store_language_in>(
			"The variable the language's short name goes into, after the change, such as fr. Empty stores nothing.");
	setting<&K::store_name_in>("The variable the language's full name goes into, after the change, such as French, for "
							   "a label in the menu. Empty stores nothing.");

	ClassDB::bind_static_method(get_class_static(), D_METHOD("languages"), &K::languages);
	ClassDB::bind_method(D_METHOD("_warn_language", "m", "index", "which"), &K::_warn_language);
}

PackedStringArray SCSetLanguageAction::languages() {
	return sc_native_helper(SC_NAME("set_language_languages"), Array());
}

String SCSetLanguageAction::_summary() const {
	switch (change) {
		case TO_THE_NEXT_ONE: return "Next language";
		case NOTHING: return "Read the language";
		default:
			return "Language: " +
					(language.is_empty() ? not_picked()
										 : TranslationServer::get_singleton()->get_locale_name(language));
	}
}

void SCSetLanguageAction::_warn_language(SCMachineBase *m, int index, int which) {
	complain(m, index,
			which == NO_LANGUAGE ? " has no language picked, so the language stays as it is. Pick one under Language."
								 : "the project has no translations, so there is no next language to go to. Add them "
								   "in Project Settings, under Localization.");
}

// ---- Set Mouse Mode ----

void SCSetMouseModeAction::_bind_methods() {
	using K = SCSetMouseModeAction;
	about<K>("Show, hide or capture the mouse, and change the pointer's picture. A menu wants it visible. A "
			 "first-person game wants it captured so the view can turn without the cursor leaving the window, and a "
			 "shooter wants crosshairs.");
	setting<&K::mode>(choices<MouseMode>({{"VISIBLE", "Visible"}, {"HIDDEN", "Hidden"}, {"CAPTURED", "Captured"},
							  {"CONFINED", "Confined"}}),
			"Visible shows the cursor, Hidden hides it, Captured hides it and locks it to the window so the view can "
			"turn, Confined keeps it inside the window.");
	setting<&K::cursor>(choices<Cursor>({{"KEEP", "Keep"}, {"CUSTOM", "Custom"}, {"DEFAULT", "Default"}}),
			"The pointer's picture.");
	setting<&K::picture>(
			resource("Texture2D"), "The picture shown as the pointer. Keep it small. 32 by 32 pixels is usual.")
			.shown_for<&K::cursor>({CUSTOM});
	setting<&K::hotspot>("The spot in the picture that points, in pixels from its top left, such as the middle of "
						 "crosshairs or the tip of a finger.")
			.shown_for<&K::cursor>({CUSTOM});

	ClassDB::bind_method(D_METHOD("_warn_mouse", "m", "index"), &K::_warn_mouse);
}

String SCSetMouseModeAction::_summary() const {
	static const char *const modes[] = {"visible", "hidden", "captured", "confined"};
	if (mode < VISIBLE || mode > CONFINED) {
		return "";
	}
	String line = vformat("Mouse %s", modes[mode]);
	if (cursor == DEFAULT) {
		return line + ", ordinary pointer";
	}
	if (cursor != CUSTOM) {
		return line;
	}
	const String path = picture.is_valid() ? picture->get_path() : String();
	return line + ", pointer " + (path.is_empty() ? "a picture" : path.get_file().get_basename());
}

void SCSetMouseModeAction::_warn_mouse(SCMachineBase *m, int index) {
	complain(m, index,
			"Cursor is Custom, but no Picture is picked, so the pointer stays as it was. Pick a picture under "
			"Picture.");
}
