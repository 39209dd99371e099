// The Start Dialogue kind: plays a dialogue in a Dialogue Box.
#pragma once

#include "kinds/kind.h"

class SCStartDialogueAction : public SCMachineAction {
	SC_KIND(SCStartDialogueAction, SCMachineAction, .uses_run_mode = false, .passed_over = true)

public:
	/// What _warn_dialogue has words for.
	enum Problem : int { NO_DIALOGUE, NO_BOX_THERE, NO_BOX };

	Ref<Resource> conversation;
	NodePath box_path;
	StringName finished_event;
	bool hold_the_player_still = true;

	String _summary() const override;
	PackedStringArray _events_sent() const override;
	void _warn_dialogue(SCMachineBase *m, int index, int which, Node *there);
};
