// The kinds that switch nodes off and on: altogether, or only while the game is paused.
#pragma once

#include "kinds/kind.h"

// Hides a node, stops it and takes it out of the physics world; or puts it back as it was.
class SCEnableNodeAction : public SCMachineAction {
	SC_KIND(SCEnableNodeAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER)

public:
	enum What : int { DISABLE, ENABLE, TOGGLE };
	/// What _warn_enable has words for.
	enum Problem : int { NO_NODE, HELD_FROM_ABOVE };

	NodePath node_path;
	What what = DISABLE;

	String _summary() const override;
	/// holding: the node above that is switched off.
	void _warn_enable(SCMachineBase *m, int index, int which, Node *node, Node *holding);
};

// Chooses whether a node runs while the game is paused.
class SCSetProcessModeAction : public SCMachineAction {
	SC_KIND(SCSetProcessModeAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER)

public:
	/// The engine's own values.
	enum ProcessMode : int { INHERIT, PAUSABLE, WHEN_PAUSED, ALWAYS, DISABLED };

	NodePath node_path;
	ProcessMode process_mode = ALWAYS;

	String _summary() const override;
	void _warn_process_mode(SCMachineBase *m, int index);
};
