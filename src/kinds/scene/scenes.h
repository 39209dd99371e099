// The scene that is played: Get Scene tells which it is.
#pragma once

#include "kinds/kind.h"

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

	void _warn_get_scene(SCMachineBase *m, int index, int which, const Variant &about);
};
