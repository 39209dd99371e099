// The conditions about the states of a machine, and about how long one has lasted.
#pragma once

#include "kinds/kind.h"

class SCTimeoutCondition : public SCMachineCondition {
	SC_CONDITION(SCTimeoutCondition)

public:
	double seconds = 1;
	double random_extra = 0;

	String _summary() const override;
};

class SCInStateCondition : public SCMachineCondition {
	SC_CONDITION(SCInStateCondition)

public:
	/// What _warn_in_state has words for.
	enum Problem : int { NO_MACHINE, NO_SUCH_STATE };

	NodePath machine_path;
	StringName state_name;

	String _summary() const override;
	void _warn_in_state(SCMachineBase *m, int which, SCMachineBase *other);
};

class SCSubStateFinishedCondition : public SCMachineCondition {
	SC_CONDITION(SCSubStateFinishedCondition)

public:
	bool require_own_actions = false;

	String _summary() const override;
};
