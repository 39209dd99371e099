// Show Item: puts an item's picture and words on display.
#pragma once

#include "kinds/kind.h"

class SCShowItemAction : public SCMachineAction {
	SC_KIND(SCShowItemAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	enum Problem : int { NO_PICTURE, NO_NAME, NO_LINE };

	Ref<Resource> item;
	StringName item_variable;
	NodePath picture_path;
	NodePath name_path;
	NodePath line_path;
	StringName store_price_in;
	StringName store_charge_in;
	StringName store_active_in;

	String _summary() const override;
	void _warn(SCMachineBase *p_machine, int index, int which, Node *found);
};
