// The data kinds that keep many things in one variable: lists and tables.
#pragma once

#include "kinds/kind.h"

// Changes or reads the list in a variable.
class SCArrayAction : public SCMachineAction {
	SC_KIND(SCArrayAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	enum Operation : int {
		APPEND,
		ERASE,
		GET,
		SIZE,
		PICK_RANDOM,
		CLEAR,
		HAS,
		INSERT,
		SET,
		REMOVE_AT,
		FIND,
		SORT,
		SORT_DESCENDING,
		SHUFFLE,
		APPEND_ARRAY,
		MOVE_ITEM,
		RESIZE,
		REVERSE,
	};

	StringName list_variable = "list";
	Operation operation = APPEND;
	Variant item;
	StringName item_variable;
	int64_t index = 0;
	StringName other_array_variable;
	StringName store_moved_item_in;
	int64_t new_size = 0;
	StringName store_in;
	StringName empty_event;

	String _summary() const override;

	void _warn_not_a_list(SCMachineBase *m, int action_index, const Variant &held);
	void _warn_answer_lost(SCMachineBase *m, int action_index);
	void _warn_no_other_list(SCMachineBase *m, int action_index, const Variant &other);
	void _warn_nowhere_to_move(SCMachineBase *m, int action_index);
	void _warn_move_not_a_list(SCMachineBase *m, int action_index, const Variant &there);
	void _warn_negative_size(SCMachineBase *m, int action_index);
};

// Changes or reads the table in a variable.
class SCDictionaryAction : public SCMachineAction {
	SC_KIND(SCDictionaryAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	enum Operation : int {
		SET,
		GET,
		HAS,
		ERASE,
		SIZE,
		KEYS,
		CLEAR,
		ADD,
		KEYS_BY_VALUE_ASCENDING,
		KEYS_BY_VALUE_DESCENDING,
	};

	StringName table_variable = "table";
	Operation operation = SET;
	String entry;
	Variant value;
	StringName value_variable;
	StringName store_in;
	StringName missing_event;
	bool remove_at_nothing = false;

	String _summary() const override;

	void _warn_not_a_table(SCMachineBase *m, int action_index, const Variant &held);
	void _warn_answer_lost(SCMachineBase *m, int action_index);
};
