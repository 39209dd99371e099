// The kinds that listen to named inputs: events, combos, strengths and directions from the player.
#pragma once

#include "kinds/kind.h"

// Sends an event when an input is pressed, let go, held or tapped twice.
class SCEventOnInputAction : public SCMachineAction {
	SC_KIND(SCEventOnInputAction, SCMachineAction, .works_after_finishing = SCWhen::ALWAYS,
			.every_frame_at_first = true)

public:
	enum When : int { JUST_PRESSED, JUST_RELEASED, PRESSED, DOUBLE_TAPPED, HELD_FOR };

	StringName input_action = "ui_accept";
	When when = JUST_PRESSED;
	double seconds = 0.3;
	NodePath only_while_inside;
	StringName event_name;
	Variant data;
	StringName data_variable;
	StringName store_held_seconds_in;

	String _summary() const override;
	bool _counts_presses() const override { return when == DOUBLE_TAPPED; }
	SCAwaitedPress _awaited_press() const override {
		return when == JUST_PRESSED ? SCAwaitedPress{input_action, event_name} : SCAwaitedPress();
	}
	/// Lets the area see the player.
	void _notice_area(SCMachineBase *m);
	bool _inside_check(SCMachineBase *m, int index);
};

// Stores the direction that the player holds.
class SCGetInputVectorAction : public SCMachineAction {
	SC_KIND(SCGetInputVectorAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING,
			.every_frame_at_first = true)

public:
	StringName left_action = "ui_left";
	StringName right_action = "ui_right";
	StringName up_action = "ui_up";
	StringName down_action = "ui_down";
	StringName store_in = "move";
	StringName store_strength_in;
	bool keep_last_direction = false;

	String _summary() const override;
	void _warn_no_directions(SCMachineBase *m, int index);
};

// Stores how far an input is pressed.
class SCGetActionStrengthAction : public SCMachineAction {
	SC_KIND(SCGetActionStrengthAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING,
			.every_frame_at_first = true)

public:
	StringName input_action = "Pad: Right Trigger";
	StringName store_in = "strength";

	String _summary() const override;
};

// Sends an event when inputs are pressed one after another.
class SCInputComboAction : public SCMachineAction {
	SC_KIND(SCInputComboAction, SCMachineAction, .works_after_finishing = When::ALWAYS, .every_frame_at_first = true)

public:
	TypedArray<StringName> inputs;
	double within_seconds = 0.5;
	StringName event_name;

	String _summary() const override;
	bool _counts_presses() const override { return true; }
};
