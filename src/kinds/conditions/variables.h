// The conditions about numbers, variables and texts, and about chance.
#pragma once

#include "kinds/conditions/comparison.h"

class SCCompareCondition : public SCMachineCondition {
	SC_CONDITION(SCCompareCondition, .depends_only_on_variables = true)

public:
	enum Test : int { EQUALS, NOT_EQUALS, GREATER, GREATER_OR_EQUAL, LESS, LESS_OR_EQUAL };

	double first = 0;
	StringName first_variable;
	Test test = GREATER;
	double second = 0;
	StringName second_variable;

	String _summary() const override;
};

class SCVariableCondition : public SCMachineCondition {
	SC_CONDITION(SCVariableCondition, .depends_only_on_variables = true)

public:
	using Test = SCComparison::Test;
	using enum SCComparison::Test;

	StringName variable_name;
	Test test = EQUALS;
	Variant value = 0.0;

	String _summary() const override;
};

class SCVariableChangedCondition : public SCMachineCondition {
	SC_CONDITION(SCVariableChangedCondition)

public:
	StringName variable_name;

	String _summary() const override;
};

class SCStringCompareCondition : public SCMachineCondition {
	SC_CONDITION(SCStringCompareCondition, .depends_only_on_variables = true)

public:
	enum Test : int { EQUALS, NOT_EQUALS, CONTAINS, STARTS_WITH, ENDS_WITH, IS_EMPTY };
	/// What _warn_text has words for.
	enum Problem : int { NO_VARIABLE };

	StringName variable_name;
	Test test = EQUALS;
	String text;
	bool ignore_case = true;

	String _summary() const override;
	void _warn_text(SCMachineBase *m, int which, Node *node);
};

class SCChanceCondition : public SCMachineCondition {
	SC_CONDITION(SCChanceCondition)

public:
	double chance = 0.5;
	bool once_per_visit = false;

	String _summary() const override;
};
