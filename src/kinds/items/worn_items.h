// What a character wears: Equip Item and Unequip Item.
#pragma once

#include "kinds/kind.h"

class SCEquipItemAction : public SCMachineAction {
	SC_KIND(SCEquipItemAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	enum Problem : int { NO_INVENTORY, NO_ITEM, NO_SLOT, NO_MACHINE };

	NodePath worn_path;
	NodePath from_path;
	Ref<Resource> item;
	StringName item_variable;
	NodePath on_path;
	StringName equipped_event;
	StringName cannot_event;

	String _summary() const override;
	void _warn(SCMachineBase *p_machine, int index, int which, bool worn_missing, const Ref<Resource> &p_wearing,
			Node *p_worn);
};

class SCUnequipItemAction : public SCMachineAction {
	SC_KIND(SCUnequipItemAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	enum Problem : int { NO_INVENTORY, NO_SLOT_NAMED, NO_SUCH_SLOT, NO_MACHINE };

	NodePath worn_path;
	NodePath to_path;
	StringName slot;
	Ref<Resource> item;
	StringName item_variable;
	NodePath on_path;
	StringName taken_off_event;
	StringName cannot_event;

	String _summary() const override;
	void _warn(SCMachineBase *p_machine, int index, int which, bool worn_missing, const StringName &from_slot,
			Node *p_worn);
};
