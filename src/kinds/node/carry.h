// The kind that picks things up, carries them and lets them go again.
#pragma once

#include "kinds/kind.h"

class SCCarryAction : public SCMachineAction {
	SC_KIND(SCCarryAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER, .needs_every_tick = When::NEVER)

public:
	enum Change : int { PICK_UP, PUT_DOWN, THROW };
	/// What _warn_carry has words for.
	enum Problem : int { NO_NODE, NO_HAND, CARRIES_ITSELF, CANNOT_FLY };

	Change change = PICK_UP;
	NodePath node_path;
	NodePath carried_by_path;
	bool snap_to_the_hand = true;
	/// The setting `throw`.
	Variant throw_speed = Vector3(0, 2, -8);

	String _summary() const override;
	void _warn_carry(SCMachineBase *m, int index, int which, Node *thing);
};
