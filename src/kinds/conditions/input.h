// The condition about a key, a button or a stick.
#pragma once

#include "kinds/kind.h"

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
