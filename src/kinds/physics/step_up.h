// The Step Up kind: helps a walking character up a kerb or a stair.
#pragma once

#include "kinds/kind.h"

// Lifts a character onto low things that it walks into.
class SCStepUpAction : public SCMachineAction {
	SC_KIND(SCStepUpAction, SCMachineAction, .physics = true, .uses_run_mode = false,
			.finishes_as_it_starts = When::ALWAYS)

public:
	NodePath body_path;
	double tallest_step = 0.3;
	StringName tallest_step_variable;
	StringName stepped_event;

	String _summary() const override;
	void _warn_step_up(SCMachineBase *m, int index, Node *body);
};
