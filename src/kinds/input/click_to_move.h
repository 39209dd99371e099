// The Click To Move kind: a character walks where the player clicks.
#pragma once

#include "kinds/kind.h"

// Puts the way to where the player clicked into a variable, for Move Character to walk by.
class SCClickToMoveAction : public SCMachineAction {
	SC_KIND(SCClickToMoveAction, SCMachineAction, .finishes_as_it_starts = SCWhen::NOT_REPEATING,
			.every_frame_at_first = true)

public:
	StringName button = "Mouse: Left Button";
	StringName store_in = "way";
	int64_t targets = 4;
	StringName store_target_in = "target";
	double reach = 1.5;
	StringName in_reach_event = "IN_REACH";
	int64_t uses = 0;
	StringName used_event = "USED";
	double stop_within = 0.3;
	StringName arrived_event;

	String _summary() const override;
	TypedArray<StringName> _optional_names() const override;
	/// Whether the pointer is over the user interface, which then takes the click.
	static bool _over_the_screen(SCMachineBase *m);
	void _warn_click(SCMachineBase *m, int index, Node *body);
	void _warn_background(SCMachineBase *m, int index, Node *background);
	void _warn_reach(SCMachineBase *m, int index, Node *thing);
};
