// The condition about what touches a node.
#pragma once

#include "kinds/kind.h"

class SCTouchingCondition : public SCMachineCondition {
	SC_CONDITION(SCTouchingCondition, .physics = true)

public:
	enum Test : int { TOUCHING, ON_FLOOR, ON_WALL, ON_CEILING, AT_A_LEDGE };
	/// What _warn_touching has words for.
	enum Problem : int { NO_NODE, SLIDES_NOWHERE, FEELS_NOTHING, WALKS_NOWHERE };

	NodePath node_path;
	StringName only_group;
	bool include_areas = false;
	StringName store_touching_in;

	SCTouchingCondition() { set_test(TOUCHING); }
	void set_test(int value);
	int get_test() const { return test; }

	String _summary() const override;
	/// An empty area tells when something comes in.
	Array _rest_signals(SCMachineBase *m, int slot) override;
	void _warn_touching(SCMachineBase *m, int which, Node *node);

private:
	int test;
};
