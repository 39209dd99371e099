// The conditions about what a character sees and remembers.
#pragma once

#include "kinds/kind.h"

class SCCanSeeCondition : public SCMachineCondition {
	SC_CONDITION(SCCanSeeCondition)

public:
	/// What _warn_can_see has words for.
	enum Problem : int { NO_SENSES };

	NodePath body_path;
	StringName group;
	StringName store_seen_in;

	String _summary() const override;
	void _warn_can_see(SCMachineBase *m, int which, Node *body);
};

class SCTargetLostCondition : public SCMachineCondition {
	SC_CONDITION(SCTargetLostCondition)

public:
	/// What _warn_target_lost has words for.
	enum Problem : int { NO_SENSES, FORGETS_FIRST };

	NodePath body_path;
	double out_of_sight_for = 0.5;
	bool only_when_forgotten = false;

	String _summary() const override;
	void _warn_target_lost(SCMachineBase *m, int which, Node *node);
};
