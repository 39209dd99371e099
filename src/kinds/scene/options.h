// What an Options menu offers: Screen Settings, Get Screen Size, Set Language and Set Mouse Mode.
#pragma once

#include "kinds/kind.h"

#include <godot_cpp/classes/texture2d.hpp>

// Changes the game's window and keeps how it is set now in variables.
class SCScreenSettingsAction : public SCMachineAction {
	SC_KIND(SCScreenSettingsAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER, .needs_every_tick = When::NEVER)

public:
	enum Change : int { NOTHING, FULLSCREEN, WINDOWED, TOGGLE_FULLSCREEN, WINDOW_SIZE, V_SYNC };

	Change change = TOGGLE_FULLSCREEN;
	Vector2 window_size = Vector2(1280, 720);
	bool v_sync_on = true;
	StringName store_fullscreen_in;
	StringName store_v_sync_in;

	/// For scripts.
	static bool is_fullscreen();

	String _summary() const override;
};

// Puts the size of what is seen of the game, and of its window, into variables.
class SCGetScreenSizeAction : public SCMachineAction {
	SC_KIND(SCGetScreenSizeAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	/// What _warn_screen_size has words for.
	enum Problem : int { NO_STORE, NOT_A_SIZE };

	StringName store_in = "screen";
	StringName store_window_size_in;

	String _summary() const override;
	TypedArray<StringName> _optional_names() const override;

	void _warn_screen_size(SCMachineBase *m, int index, int which, const StringName &variable, const Variant &now);
};

// Shows the game in another language.
class SCSetLanguageAction : public SCMachineAction {
	SC_KIND(SCSetLanguageAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER, .needs_every_tick = When::NEVER)

public:
	enum Change : int { TO_THE_LANGUAGE, TO_THE_NEXT_ONE, NOTHING };
	/// What _warn_language has words for.
	enum Problem : int { NO_LANGUAGE, NO_TRANSLATIONS };

	Change change = TO_THE_LANGUAGE;
	StringName language = "en";
	StringName store_language_in;
	StringName store_name_in;

	/// For scripts: the languages that the project has translations for, each once.
	static PackedStringArray languages();

	String _summary() const override;

	void _warn_language(SCMachineBase *m, int index, int which);
};

// Shows, hides or holds the mouse, and gives the pointer a picture.
class SCSetMouseModeAction : public SCMachineAction {
	SC_KIND(SCSetMouseModeAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.outside_part = "pointer")

public:
	enum MouseMode : int { VISIBLE, HIDDEN, CAPTURED, CONFINED };
	enum Cursor : int { KEEP, CUSTOM, DEFAULT };

	MouseMode mode = VISIBLE;
	Cursor cursor = KEEP;
	Ref<Texture2D> picture;
	Vector2 hotspot;

	String _summary() const override;

	void _warn_mouse(SCMachineBase *m, int index);
};
