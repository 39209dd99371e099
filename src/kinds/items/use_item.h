// Use Item: drinks a potion, or sets off what has charged.
#pragma once

#include "kinds/kind.h"

class SCUseItemAction : public SCMachineAction {
	SC_KIND(SCUseItemAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	enum Problem : int { NO_ITEM, NO_INVENTORY, CHANGES_NOTHING, NO_MACHINE };

	StringName item_variable;
	Ref<Resource> item;
	StringName charge_variable = "charge";
	StringName not_ready_event;
	NodePath bag_path;
	StringName none_left_event;
	NodePath on_path;

	String _summary() const override;
	void _warn(SCMachineBase *p_machine, int index, int which, const Ref<Resource> &p_using);
	/// The item that it would use now.
	Ref<Resource> _item(SCMachineBase *p_machine);

private:
	/// Whether the item may be one that is used up, or may be one that isn't. One in a variable can be either, and so can one
	/// that isn't picked yet.
	bool may_be(bool used_up) const;
};
