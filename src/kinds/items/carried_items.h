// What is carried in an inventory: Add Item, Remove Item, Count Item, Move Item, Sort Inventory.
#pragma once

#include "kinds/kind.h"

/// What Add Item and Remove Item have in common, but for the words.
#define SC_ITEMS_IN_OR_OUT(m_class)                                                                                    \
	SC_KIND(m_class, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)                   \
                                                                                                                       \
public:                                                                                                                \
	enum Problem : int { TOO_FEW_ASKED, NO_INVENTORY, NO_ITEM };                                                       \
                                                                                                                       \
	NodePath bag_path;                                                                                                 \
	Ref<Resource> item;                                                                                                \
	StringName item_variable;                                                                                          \
	int64_t how_many = 1;                                                                                              \
	StringName how_many_variable;                                                                                      \
                                                                                                                       \
	String _summary() const override;                                                                                  \
	void _warn(SCMachineBase *p_machine, int index, int which, int64_t asked);

class SCAddItemAction : public SCMachineAction {
	SC_ITEMS_IN_OR_OUT(SCAddItemAction)
	StringName added_event;
	StringName no_room_event;
};

class SCRemoveItemAction : public SCMachineAction {
	SC_ITEMS_IN_OR_OUT(SCRemoveItemAction)
	StringName removed_event;
	StringName not_enough_event;
};

class SCCountItemAction : public SCMachineAction {
	SC_KIND(SCCountItemAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	enum Counts : int { ONE_ITEM, STACKS_USED, SLOTS_FREE };
	enum Problem : int { NO_INVENTORY, NO_ITEM };

	NodePath bag_path;
	Counts counts = ONE_ITEM;
	Ref<Resource> item;
	StringName item_variable;
	StringName store_in = "how many";

	String _summary() const override;
	void _warn(SCMachineBase *p_machine, int index, int which);
};

class SCMoveItemAction : public SCMachineAction {
	SC_KIND(SCMoveItemAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	enum Problem : int { NO_INVENTORY, NO_ITEM };

	NodePath from_path;
	NodePath to_path;
	Ref<Resource> item;
	StringName item_variable;
	int64_t how_many = 1;
	StringName how_many_variable;
	StringName store_moved_in;
	StringName moved_event;
	StringName no_room_event;

	String _summary() const override;
	void _warn(SCMachineBase *p_machine, int index, int which, bool from_missing);

private:
	bool moves_everything() const { return item.is_null() && item_variable.is_empty(); }
};

class SCSortInventoryAction : public SCMachineAction {
	SC_KIND(SCSortInventoryAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	NodePath bag_path;
	/// The SortBy of the add-on's inventories.
	int64_t order = 0;

	String _summary() const override;
	void _warn(SCMachineBase *p_machine, int index);
};
