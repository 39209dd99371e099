// Asks what an inventory is carrying.
#pragma once

#include "kinds/kind.h"

class SCInventoryHasCondition : public SCMachineCondition {
	SC_CONDITION(SCInventoryHasCondition)

public:
	enum Test : int { HAS, IS_FULL, IS_EMPTY };
	/// What _warn_bag_has has words for.
	enum Problem : int { NO_INVENTORY, NO_ITEM };

	NodePath bag_path;
	Test test = HAS;
	Ref<Resource> item;
	StringName item_variable;
	int64_t at_least = 1;

	String _summary() const override;
	void _warn_bag_has(SCMachineBase *m, int which);
};
