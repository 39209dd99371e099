// The kinds that hold their place around somebody: Keep Distance decides how far away, Strafe Around where round.
#pragma once

#include "kinds/kind.h"

// Closes in when too far, backs off when too near, and stands in between.
class SCKeepDistanceAction : public SCMachineAction {
	SC_KIND(SCKeepDistanceAction, SCMachineAction, .physics = true, .uses_run_mode = false,
			.finishes_as_it_starts = When::ALWAYS)

public:
	NodePath body_path;
	StringName target_variable;
	double no_closer_than = 2.0;
	double no_further_than = 3.5;
	double spread = 0.5;
	double speed = 3.0;
	StringName speed_variable;
	StringName settled_event = "InPosition";
	bool turn_to_face = true;
	double turn_speed = 10.0;
	bool falls = true;

	String _summary() const override;
	void _warn_not_character(SCMachineBase *m, int index, Node *body);
	void _warn_dealing(SCMachineBase *m, int index, Node *body);
};

// Sidesteps around somebody, one way or the other.
class SCStrafeAroundAction : public SCMachineAction {
	SC_KIND(SCStrafeAroundAction, SCMachineAction, .physics = true, .uses_run_mode = false,
			.finishes_as_it_starts = When::ALWAYS)

public:
	enum Way : int { EITHER, CLOCKWISE, ANTICLOCKWISE };

	NodePath body_path;
	StringName target_variable;
	Way way = EITHER;
	double radius = 0.0;
	double speed = 2.5;
	StringName speed_variable;
	double change_direction_every = 3.0;
	double random_extra = 2.0;
	bool turn_to_face = true;
	double turn_speed = 10.0;
	bool falls = true;

	String _summary() const override;
	void _warn_not_character(SCMachineBase *m, int index, Node *body);
	void _warn_dealing(SCMachineBase *m, int index, Node *body);
};
