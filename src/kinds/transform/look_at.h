// The Look At kind.
#pragma once

#include "kinds/kind.h"

// Keeps a node facing something.
class SCLookAtAction : public SCMachineAction {
	SC_KIND(SCLookAtAction, SCMachineAction, .uses_run_mode = false)

public:
	enum Face : int { A_NODE, THE_MOUSE, A_PLACE, A_DIRECTION };
	/// What _warn_look has words for.
	enum Problem : int { NO_NODE, NO_TARGET, NO_PLACE };

	NodePath node_path;
	Face face = A_NODE;
	NodePath look_at_path;
	Variant place = Vector3();
	Variant direction = Vector2();
	double turn_speed = 0;
	bool tilt = false;
	double finish_within_degrees = 2;

	String _summary() const override;
	void _warn_look(SCMachineBase *m, int index, int which, Node *target);
};
