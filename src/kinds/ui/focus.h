// The kinds for the focus of keyboard and gamepad: Grab Focus and Get Focus.
#pragma once

#include "kinds/kind.h"

// Puts the focus on a control, or takes it away.
class SCGrabFocusAction : public SCMachineAction {
	SC_KIND(SCGrabFocusAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	/// What _warn_focus has words for.
	enum Problem : int { NOT_A_CONTROL, NO_NODE, TAKES_NO_FOCUS };

	NodePath node_path;
	bool release_instead = false;
	bool pad_presses_buttons = true;

	String _summary() const override;
	void _warn_focus(SCMachineBase *m, int which, Node *node);
};

// Stores the control that has the focus now.
class SCGetFocusAction : public SCMachineAction {
	SC_KIND(SCGetFocusAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	/// What _warn_get_focus has words for.
	enum Problem : int { NO_STORE, NOT_FOR_NODES };

	StringName store_in = "focused";

	String _summary() const override;
	void _warn_get_focus(SCMachineBase *m, int index, int which, const Variant &now);
};
