// The Duplicate kind: copies a node of the game.
#pragma once

#include "kinds/kind.h"

// Puts a copy of a node beside it.
class SCDuplicateAction : public SCMachineAction {
	SC_KIND(SCDuplicateAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER, .needs_every_tick = When::NEVER)

public:
	/// What _warn_duplicate has words for.
	enum Problem : int { NO_NODE, TOP_OF_THE_SCENE, TOO_MANY };

	NodePath node_path;
	Variant offset = Vector3();
	StringName store_in;

	String _summary() const override;
	/// most: how many copies a frame allows.
	void _warn_duplicate(SCMachineBase *m, int index, int which, Node *original, int most);
};
