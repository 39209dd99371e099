// The kinds that take a node to a goal and then finish: a place, an angle, a size.
#pragma once

#include "kinds/kind.h"

// To a place.
class SCMoveToAction : public SCMachineAction {
	SC_KIND(SCMoveToAction, SCMachineAction, .uses_run_mode = false, .works_after_finishing = When::NEVER)

public:
	NodePath node_path;
	Variant to = Vector3();
	bool relative = false;
	bool the_other_way = false;
	double duration = 1;
	bool smooth = true;

	String _summary() const override;
	bool _finishes_as_it_starts() const override { return duration <= 0 && is_typed_in("duration"); }
	bool _needs_every_tick() const override { return update_interval > 0; }
	void _warn_move(SCMachineBase *m, int index, Node *node);
};

// To an angle.
class SCRotateToAction : public SCMachineAction {
	SC_KIND(SCRotateToAction, SCMachineAction, .works_after_finishing = When::REPEATING)

public:
	NodePath node_path;
	double angle = 0;
	double tip = 0;
	double turn = 0;
	double roll = 0;
	bool relative = false;
	double duration = 1;

	String _summary() const override;
	bool _finishes_as_it_starts() const override { return !repeats() && duration <= 0 && is_typed_in("duration"); }
	bool _needs_every_tick() const override { return repeats() || update_interval > 0; }
	void _warn_rotate(SCMachineBase *m, int index, Node *node);
};

// To a size.
class SCScaleToAction : public SCMachineAction {
	SC_KIND(SCScaleToAction, SCMachineAction, .uses_run_mode = false, .works_after_finishing = When::NEVER)

public:
	/// What _warn_scale has words for.
	enum Problem : int { NO_SIZE, RIGID, DIVIDED_BY_ZERO };

	NodePath node_path;
	Variant to = Vector3(1, 1, 1);
	bool relative = false;
	bool the_other_way = false;
	double duration = 1;
	bool smooth = true;

	String _summary() const override;
	bool _finishes_as_it_starts() const override { return duration <= 0 && is_typed_in("duration"); }
	bool _needs_every_tick() const override { return update_interval > 0; }
	void _warn_scale(SCMachineBase *m, int index, int which, Node *node);
};
