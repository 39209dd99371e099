// The Get Water Depth kind: reads how deep somebody is in the water.
#pragma once

#include "kinds/kind.h"

class SCGetWaterDepthAction : public SCMachineAction {
	SC_KIND(SCGetWaterDepthAction, SCMachineAction, .physics = true, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	/// What _warn_water_depth has words for, beside the problems with the water.
	enum Problem : int { NO_VARIABLE = 4 };

	NodePath node_path;
	NodePath water_path;
	StringName store_in;

	String _summary() const override;
	void _warn_water_depth(SCMachineBase *m, int index, int which, Node *node);
};
