// The Ledge Grab kind: pulls a character up onto the wall that it is pressed against.
#pragma once

#include "kinds/kind.h"

// Catches the top of a wall within reach and carries the character up and over.
class SCLedgeGrabAction : public SCMachineAction {
	SC_KIND(SCLedgeGrabAction, SCMachineAction, .physics = true, .uses_run_mode = false, .begins_once = true)

public:
	NodePath body_path;
	double reach_up = 1.2;
	StringName reach_up_variable;
	double over_the_edge = 0.6;
	double seconds = 0.35;
	StringName grabbed_event;
	StringName no_ledge_event;

	String _summary() const override;
	void _warn_ledge_grab(SCMachineBase *m, int index, Node *body);
};
