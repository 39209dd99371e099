// The kinds that keep a node turning or moving at a steady speed for as long as their state runs.
//
// They finish as they start. With fixed settings something else does the work from then on and the machine has none; with
// settings from variables, or an Update Interval, their updates do it.
#pragma once

#include "kinds/kind.h"

// Turns a node on and on.
class SCRotateAction : public SCMachineAction {
	SC_KIND(SCRotateAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	NodePath node_path;
	double degrees_per_second = 90;
	double tip_per_second = 0;
	double turn_per_second = 90;
	double roll_per_second = 0;

	String _summary() const override;
	bool _needs_every_tick() const override { return !from_variables.is_empty() || update_interval > 0; }
	void _warn_turn(SCMachineBase *m, int index, Node *turning);
};

// Moves a node on and on.
class SCTranslateAction : public SCMachineAction {
	SC_KIND(SCTranslateAction, SCMachineAction, .physics = true, .uses_run_mode = false,
			.finishes_as_it_starts = When::ALWAYS)

public:
	enum Way : int { FORWARD, A_DIRECTION };

	NodePath node_path;
	Way way = FORWARD;
	Variant direction = Vector2(1, 0);
	double speed = 10;

	String _summary() const override;
	bool _needs_every_tick() const override { return !from_variables.is_empty() || update_interval > 0; }
	void _warn_move(SCMachineBase *m, int index, Node *node);
};
