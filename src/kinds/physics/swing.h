// The Swing kind: swings a character body from a point, as on a rope or a pole.
#pragma once

#include "kinds/kind.h"

class SCSwingAction : public SCMachineAction {
	SC_KIND(SCSwingAction, SCMachineAction, .physics = true, .uses_run_mode = false)

public:
	/// What _warn_swing has words for.
	enum Problem : int { NO_CHARACTER, NO_POINT };

	NodePath body_path;
	NodePath point_path;
	StringName point_variable;
	double rope_length = 0;
	StringName rope_length_variable;
	Variant direction = Vector2();
	StringName direction_variable;
	double pump = 6;
	double climb_speed = 0;
	double shortest = 0.5;
	double longest = 0;
	bool stiff = false;
	double top_speed = 0;
	double slows_down = 0.05;
	double gravity = 0;
	NodePath rope_line_path;

	String _summary() const override;
	String _holds_its_state() const override { return "Move on with an event, such as a key let go"; }
	void _warn_swing(SCMachineBase *m, int index, int which, Node *body, Node *point);
};
