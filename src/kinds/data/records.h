// The kinds for Data records: reading and changing one field, and finding a row of a table.
#pragma once

#include "kinds/kind.h"

/// Where a Data record is; the add-on's script SCDataReach has the same enum.
enum class SCDataFrom : int { A_DATA_FILE, A_VARIABLE, DATA_ON_A_NODE };

// Copies a field of a Data record into a variable.
class SCGetDataAction : public SCMachineAction {
	SC_KIND(SCGetDataAction, SCMachineAction)

public:
	SCDataFrom from = SCDataFrom::A_DATA_FILE;
	Ref<Resource> data;
	StringName data_variable;
	NodePath node_path;
	StringName field;
	StringName store_in;

	String _summary() const override;
	void _warn_no_store(SCMachineBase *m, int index);
};

// Sets a field of a Data record, or adds to it.
class SCSetDataAction : public SCMachineAction {
	SC_KIND(SCSetDataAction, SCMachineAction)

public:
	enum Operation : int { SET, ADD };

	SCDataFrom from = SCDataFrom::DATA_ON_A_NODE;
	Ref<Resource> data;
	StringName data_variable;
	NodePath node_path;
	StringName field;
	Operation operation = SET;
	Variant value = 0.0;

	String _summary() const override;
	void _warn_not_a_number(SCMachineBase *m, int index, const Variant &now);
	void _warn_not_changed(SCMachineBase *m, int index, const String &wrong);
};

// Picks a row of a Data table, keeps it in a variable and sends an event for either outcome.
class SCFindRowAction : public SCMachineAction {
	SC_KIND(SCFindRowAction, SCMachineAction)

public:
	enum How : int { NAMED, AT_PLACE, RANDOM, WHERE_FIELD_IS, HIGHEST, LOWEST };

	Ref<Resource> table;
	How how = NAMED;
	String row_name;
	StringName row_name_variable;
	int64_t place = 1;
	StringName place_variable;
	StringName field;
	Variant equals = "";
	StringName equals_variable;
	StringName store_in = "row";
	StringName found_event;
	StringName not_found_event;

	/// The row that the settings pick now.
	Ref<Resource> pick(SCMachineBase *m);

	String _summary() const override;
	TypedArray<StringName> _optional_names() const override;

	void _warn_no_table(SCMachineBase *m, int index);
	void _warn_no_rows(SCMachineBase *m, int index);
	void _warn_no_field(SCMachineBase *m, int index);
	void _warn_another_kind(SCMachineBase *m, int index, const Variant &held, const Variant &wanted);

private:
	String pick_in_words() const;
};
