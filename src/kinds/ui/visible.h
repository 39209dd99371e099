// The user-interface kinds: what is seen of a menu, a panel or a sprite.
#pragma once

#include "kinds/kind.h"

// Shows, hides, fades or blinks a node.
class SCSetVisibleAction : public SCMachineAction {
	SC_KIND(SCSetVisibleAction, SCMachineAction, .uses_run_mode = false, .works_after_finishing = When::NEVER)

public:
	enum What : int { SHOW, HIDE, TOGGLE };

	NodePath node_path;
	What what = SHOW;
	double fade_seconds = 0;
	bool block_input_when_hidden = true;
	double blink_every = 0;

	String _summary() const override;
	bool _finishes_as_it_starts() const override;
	String _holds_its_state() const override;
	void _say_cannot(SCMachineBase *m, int index);
};
