// The condition about ways over the navigation mesh.
#pragma once

#include "kinds/kind.h"

class SCNavigationReachableCondition : public SCMachineCondition {
	SC_CONDITION(SCNavigationReachableCondition)

public:
	/// What _warn_navigation_reachable has words for.
	enum Problem : int { NO_AGENT, NO_NODE, NO_PLACE };

	NodePath agent_path;
	Variant to = Vector3();
	StringName to_variable;
	NodePath to_node_path;
	StringName to_node_variable;
	bool it_has_arrived = false;

	String _summary() const override;
	void _warn_navigation_reachable(SCMachineBase *m, int which);
};
