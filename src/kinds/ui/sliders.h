// The kinds for sliders, spin boxes, scroll bars and progress bars: Get Value and Set Value.
#pragma once

#include "kinds/kind.h"

// Reads the control's value into a variable and keeps it up to date.
class SCGetValueAction : public SCMachineAction {
	SC_KIND(SCGetValueAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER)

public:
	/// What _warn_get_value has words for.
	enum Problem : int { NO_NODE, NO_VALUE, NO_STORE, NOT_FOR_NUMBERS, CUT };

	NodePath node_path;
	StringName store_in;
	StringName value_changed_event;

	String _summary() const override;
	TypedArray<StringName> _optional_names() const override;
	void _warn_get_value(SCMachineBase *m, int index, int which, Node *node, const Variant &now);
};

// Moves the control to a number, at once or at a set speed.
class SCSetValueAction : public SCMachineAction {
	SC_KIND(SCSetValueAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING,
			.every_frame_at_first = true)

public:
	NodePath node_path;
	double value = 1.0;
	StringName value_variable;
	bool as_fraction = false;
	double smoothing = 0.0;

	String _summary() const override;
	bool _needs_every_tick() const override;
	PackedStringArray _variables_to_watch() const override;
	void _warn_set_value(SCMachineBase *m, int index, Node *node);
	void _warn_of_steps(SCMachineBase *m, int index, Node *node, double number);
};
