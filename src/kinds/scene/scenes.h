// The scene that is played: Change Scene goes to another or starts it again, Get Scene tells which it is.
#pragma once

#include "kinds/kind.h"

#include <godot_cpp/classes/packed_scene.hpp>

// Goes to another scene, or starts the running one again.
class SCChangeSceneAction : public SCMachineAction {
	SC_KIND(SCChangeSceneAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.passed_over = true)

public:
	enum GoTo : int { ANOTHER_SCENE, RELOAD_CURRENT_SCENE };
	/// What _warn_scene has words for.
	enum Problem : int { NOTHING_TO_START_AGAIN, NOTHING_PICKED, NOTHING_IN_VARIABLE, NO_SUCH_SCENE };

	GoTo go_to = ANOTHER_SCENE;
	Ref<PackedScene> scene;
	String scene_path;
	StringName path_variable;
	StringName arrive_at;
	StringName arrive_at_variable;
	bool put_globals_back = true;
	TypedArray<StringName> keep_as_they_are;
	StringName failed_event = "LoadFailed";
	bool resume_first = true;
	double fade_seconds = 0.0;
	Color fade_colour = Color(0, 0, 0, 1);
	Ref<PackedScene> loading_screen;
	StringName store_progress_in = "loading";

	String _summary() const override;
	TypedArray<StringName> _optional_names() const override;

	void _warn_scene(SCMachineBase *m, int which, const String &path);

private:
	bool goes_elsewhere() const { return go_to == ANOTHER_SCENE; }
	bool takes_a_picked_scene() const { return goes_elsewhere() && path_variable.is_empty(); }
};

// Puts the name or the file of the running scene into a variable.
class SCGetSceneAction : public SCMachineAction {
	SC_KIND(SCGetSceneAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER)

public:
	enum What : int { NAME, SCENE_FILE_PATH };
	/// What _warn_get_scene has words for.
	enum Problem : int { NO_STORE, OUT_OF_TREE, NO_FILE, NOT_A_TEXT };

	What what = NAME;
	StringName store_in = "scene";

	String _summary() const override;
	/// What it found is for other scenes, too, such as a Game Over: when this one comes back, it's the running one again.
	bool _is_outside_of_scene() const override { return true; }

	void _warn_get_scene(SCMachineBase *m, int index, int which, const Variant &about);
};
