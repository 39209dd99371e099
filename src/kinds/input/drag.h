// The Drag kind: the player picks something up with the mouse and moves it.
#pragma once

#include "kinds/kind.h"

// Lets the player pick a node up with the mouse, move it and drop it.
class SCDragAction : public SCMachineAction {
	SC_KIND(SCDragAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = SCWhen::ALWAYS)

public:
	/// What _warn_drag has words for.
	enum Problem : int { NO_NODE, NO_PLACE, NO_BUTTON, NOTHING_TO_PRESS, NO_CAMERA };

	NodePath node_path;
	StringName input_action = "Mouse: Left Button";
	bool from_anywhere = false;
	StringName picked_up_event;
	StringName dropped_event;

	String _summary() const override;
	void _warn_drag(SCMachineBase *m, int index, int which, Node *node);
};
