// The condition about being in water.
#pragma once

#include "kinds/kind.h"

class SCInWaterCondition : public SCMachineCondition {
	SC_CONDITION(SCInWaterCondition, .physics = true)

public:
	enum HowDeep : int { FEET_IN_WATER, WAIST_DEEP, HEAD_UNDER };

	NodePath node_path;
	NodePath water_path;
	HowDeep how_deep = FEET_IN_WATER;

	String _summary() const override;
	void _warn_in_water(SCMachineBase *m, int which, Node *node);
};
