// The Interaction kind: a player uses what is near with one key.
#pragma once

#include "kinds/kind.h"

// Offers the nearest thing that can be used just now, and uses it.
class SCInteractionAction : public SCMachineAction {
	SC_KIND(SCInteractionAction, SCMachineAction, .works_after_finishing = When::ALWAYS, .every_frame_at_first = true)

public:
	/// What _warn_interaction has words for.
	enum Problem : int { NO_BODY, NO_GROUP, NO_LABEL };

	StringName usable_group = "usable";
	double reach = 2.0;
	StringName input_action = "Key: E or Pad: Top Button (Y / Triangle)";
	StringName used_event = "USED";
	String prompt = "to use";
	NodePath prompt_path;
	StringName store_in;

	String _summary() const override;
	TypedArray<StringName> _optional_names() const override;
	void _warn_interaction(SCMachineBase *m, int index, int which, Node *body);
	void _warn_no_machine(SCMachineBase *m, Node *thing);
};
