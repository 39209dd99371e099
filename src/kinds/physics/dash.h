// The Dash kind: sends a character body shooting off for a moment.
#pragma once

#include "kinds/kind.h"

// Sends a character a set way in a set time.
class SCDashAction : public SCMachineAction {
	SC_KIND(SCDashAction, SCMachineAction, .physics = true, .uses_run_mode = false, .begins_once = true)

public:
	enum Way : int { THE_WAY_IT_IS_MOVING, THE_WAY_IT_IS_FACING, A_DIRECTION, TOWARD_A_NODE };
	/// What _warn_dash has words for.
	enum Problem : int { NO_CHARACTER, NOWHERE_TO_GO };

	NodePath body_path;
	Way way = THE_WAY_IT_IS_MOVING;
	Variant direction = Vector2();
	StringName direction_variable;
	NodePath toward_path;
	StringName toward_variable;
	double distance = 4;
	StringName distance_variable;
	double seconds = 0.2;
	bool ignores_gravity = true;
	double wait_between = 0;
	bool one_until_it_lands = false;
	StringName dashed_event;
	StringName refused_event;

	String _summary() const override;
	void _warn_dash(SCMachineBase *m, int index, int which, Node *body);
};
