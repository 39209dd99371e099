// The Look For Target kind: sends events when a character's Perception finds somebody and gives them up.
#pragma once

#include "kinds/kind.h"

// Keeps watch while its state runs.
class SCLookForTargetAction : public SCMachineAction {
	SC_KIND(SCLookForTargetAction, SCMachineAction, .uses_run_mode = false, .works_after_finishing = When::NEVER)

public:
	NodePath body_path;
	StringName look_for = "player";
	StringName spotted_event = "Spotted";
	StringName lost_event = "Lost";
	StringName store_target_in = "target";
	bool look_at_once = true;

	String _summary() const override;
	PackedStringArray _variables_written() const override;
	void _warn_look(SCMachineBase *m);
};
