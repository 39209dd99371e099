// The kinds that write and read how fast a body moves: Set Velocity and Get Velocity.
#pragma once

#include "kinds/kind.h"

class SCSetVelocityAction : public SCMachineAction {
	SC_KIND(SCSetVelocityAction, SCMachineAction, .physics = true, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	NodePath node_path;
	Variant velocity = Vector3();
	bool local_space = false;
	bool set_x = true;
	bool set_y = true;
	bool set_z = true;

	String _summary() const override;
	void _warn_set_velocity(SCMachineBase *m, int index, Node *node);
};

class SCGetVelocityAction : public SCMachineAction {
	SC_KIND(SCGetVelocityAction, SCMachineAction, .physics = true, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	/// What _warn_velocity has words for.
	enum Problem : int { NO_BODY, NO_VARIABLE };

	NodePath node_path;
	StringName store_in;
	StringName store_speed_in;
	bool local_space = false;

	String _summary() const override;
	void _warn_velocity(SCMachineBase *m, int index, int which, Node *node);
};
