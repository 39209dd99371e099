// The conditions about how far things are from each other.
#pragma once

#include "kinds/kind.h"

class SCDistanceCondition : public SCMachineCondition {
	SC_CONDITION(SCDistanceCondition)

public:
	/// What _warn_distance has words for.
	enum Problem : int { NO_PLACE };

	NodePath to_node_path;
	StringName group = "player";
	double distance = 5;
	bool ignore_height = false;
	StringName store_in;

	String _summary() const override;
	void _warn_distance(SCMachineBase *m, int which, Node *origin);
};

class SCInRangeCondition : public SCMachineCondition {
	SC_CONDITION(SCInRangeCondition)

public:
	NodePath body_path;
	StringName target_variable;
	double closer_than = 1.5;
	StringName closer_than_variable;
	double but_further_than = 0;
	StringName store_distance_in;

	String _summary() const override;
};
