// The kinds about which camera shows the game: Get Current Camera and Switch Camera.
#pragma once

#include "kinds/kind.h"

// Keeps the camera that shows the game in a variable.
class SCGetCurrentCameraAction : public SCMachineAction {
	SC_KIND(SCGetCurrentCameraAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	/// What _warn_get_camera has words for.
	enum Problem : int { NO_VARIABLE, NO_CAMERA, NO_ROOM_FOR_A_NODE };

	StringName store_in = "camera";

	String _summary() const override;
	void _warn_get_camera(SCMachineBase *m, int index, int which, const Variant &now);
};

// Has another camera show the game.
class SCSwitchCameraAction : public SCMachineAction {
	SC_KIND(SCSwitchCameraAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	NodePath camera_path;

	String _summary() const override;
	void _warn_switch(SCMachineBase *m, int index, Node *node);
};
