// The condition kinds: the questions that transitions and checks ask.
#pragma once

#include "../sc_condition.h"
#include "../sc_kind.h"
#include "../sc_machine_base.h"
#include "../sc_words.h"

// ---- Variables, chance and time ----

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
	enum Test : int { EQUALS, NOT_EQUALS, GREATER, GREATER_OR_EQUAL, LESS, LESS_OR_EQUAL, IS_TRUE, IS_FALSE };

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

class SCTimeoutCondition : public SCMachineCondition {
	SC_CONDITION(SCTimeoutCondition)

public:
	double seconds = 1;
	double random_extra = 0;

	String _summary() const override;
};

// ---- States ----

class SCInStateCondition : public SCMachineCondition {
	SC_CONDITION(SCInStateCondition)

public:
	NodePath machine_path;
	StringName state_name;

	String _summary() const override;
	void _warn_in_state(SCMachineBase *m, int which, SCMachineBase *other);
};

class SCSubStateFinishedCondition : public SCMachineCondition {
	SC_CONDITION(SCSubStateFinishedCondition)

public:
	bool require_own_actions = false;

	String _summary() const override;
};

// ---- Input ----

class SCInputCondition : public SCMachineCondition {
	SC_CONDITION(SCInputCondition)

public:
	enum When : int { PRESSED, JUST_PRESSED, JUST_RELEASED };

	void set_input_action(const StringName &value);
	StringName get_input_action() const { return input_action; }
	void set_when(int value);
	int get_when() const { return when; }
	void set_remembered_for(double value);
	double get_remembered_for() const { return remembered_for; }

	String _summary() const override;

private:
	StringName input_action = "ui_accept";
	int when = JUST_PRESSED;
	double remembered_for = 0;

	/// An input whose presses count a moment later must be watched from now on.
	void remember_presses();
};

// ---- Senses ----

class SCCanSeeCondition : public SCMachineCondition {
	SC_CONDITION(SCCanSeeCondition)

public:
	NodePath body_path;
	StringName group;
	StringName store_seen_in;

	String _summary() const override;
	void _warn_can_see(SCMachineBase *m, int which, Node *body);
};

class SCTargetLostCondition : public SCMachineCondition {
	SC_CONDITION(SCTargetLostCondition)

public:
	NodePath body_path;
	double out_of_sight_for = 0.5;
	bool only_when_forgotten = false;

	String _summary() const override;
	void _warn_target_lost(SCMachineBase *m, int which, Node *node);
};

// ---- Distances ----

class SCDistanceCondition : public SCMachineCondition {
	SC_CONDITION(SCDistanceCondition)

public:
	NodePath to_node_path;
	StringName group = "player";
	double distance = 5;
	bool ignore_height = false;
	StringName store_in;

	String _summary() const override;
	void _warn_distance(SCMachineBase *m, int which, Node *origin);
};

class SCInRangeCondition : public SCMachineCondition {
	SC_CONDITION(SCInRangeCondition)

public:
	NodePath body_path;
	StringName target_variable;
	double closer_than = 2;
	StringName closer_than_variable;
	double but_further_than = 0;
	StringName store_distance_in;

	String _summary() const override;
};
