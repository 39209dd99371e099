// The Crouch kind: makes a character shorter while its state runs.
#pragma once

#include "kinds/kind.h"

// Shortens a character's collision shape and watches for room to stand up.
class SCCrouchAction : public SCMachineAction {
	SC_KIND(SCCrouchAction, SCMachineAction, .physics = true, .uses_run_mode = false,
			.finishes_as_it_starts = When::ALWAYS)

public:
	/// What _warn_crouch has words for.
	enum Problem : int { NO_SHAPE, NO_HEIGHT, NOT_SHORTER, STOOD_UP_WITHOUT_ROOM };

	NodePath body_path;
	NodePath shape_path;
	double crouched_height = 1;
	StringName crouched_height_variable;
	StringName room_above_event;
	StringName no_room_above_event;
	StringName stays_while_held;
	StringName stood_up_event;

	String _summary() const override;
	void _warn_crouch(SCMachineBase *m, int index, int which, Node *node, double standing, double wanted);
};
