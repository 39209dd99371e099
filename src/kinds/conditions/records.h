// The condition about a field of a Data record.
#pragma once

#include "kinds/conditions/comparison.h"
#include "kinds/data/records.h"

class SCDataCondition : public SCMachineCondition {
	SC_CONDITION(SCDataCondition)

public:
	using Test = SCComparison::Test;
	using enum SCComparison::Test;
	/// What _warn_data has words for; the script tallowmere_data.gd has the same enum.
	enum Problem : int { NO_DATA, NO_VARIABLE, NOT_A_RECORD, NO_DATA_NODE, NO_FIELD, NO_SUCH_FIELD };

	SCDataFrom from = SCDataFrom::DATA_ON_A_NODE;
	Ref<Resource> data;
	StringName data_variable;
	NodePath node_path;
	StringName field;
	Test test = EQUALS;
	Variant value = 0.0;

	void set_from(int64_t p_from);
	int64_t get_from() const { return (int64_t)from; }

	String _summary() const override;
	/// about: what the variable holds, the node that was asked or the record.
	void _warn_data(SCMachineBase *m, int which, const Variant &about);
};
