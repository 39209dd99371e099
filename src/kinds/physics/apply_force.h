// The Apply Force kind: pushes or turns a body.
#pragma once

#include "kinds/kind.h"

class SCApplyForceAction : public SCMachineAction {
	SC_KIND(SCApplyForceAction, SCMachineAction, .physics = true, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	enum Kind : int { FORCE, IMPULSE, TORQUE };
	/// What _warn_apply_force has words for.
	enum Problem : int { FORCE_ONLY_ONCE, NO_BODY, CHARACTER_CANNOT_TURN };

	NodePath node_path;
	Kind kind = IMPULSE;
	Variant force = Vector3(0, 5, 0);
	double spin = 1000;
	StringName strength_variable;
	bool local_space = false;

	static TypedArray<String> kind_words();

	String _summary() const override;
	void _warn_apply_force(SCMachineBase *m, int index, int which, Node *node);

private:
	/// A 2D body turns about one axis only, so one number tells how much.
	bool is_one_number() const { return kind == TORQUE && shown_on_2d_known() && shown_on_2d(this); }
};
