// The Play Animation kind: plays a clip, for its own sake or in step with a character that moves.
#pragma once

#include "kinds/kind.h"

class SCPlayAnimationAction : public SCMachineAction {
	SC_KIND(SCPlayAnimationAction, SCMachineAction, .takes_time = true, .uses_run_mode = false, .begins_once = true)

public:
	/// What _warn_play has words for.
	enum Problem : int { NO_PLAYER, NO_CLIP, NO_CLIP_OF_VARIABLE, NO_CLIP_FOR_MOVING, NOT_FORWARDS, A_TREE_PLAYS_IT };

	NodePath player_path;
	StringName animation_name;
	bool backwards = false;
	double blend_seconds = 0;
	double speed = 1;
	bool wait_for_end = true;
	StringName when_moving;
	bool loops = false;
	double pace = 0;

	String _summary() const override;
	bool _finishes_as_it_starts() const override;
	bool _works_after_finishing() const override;
	TypedArray<StringName> _optional_names() const override;
	void _warn_play(SCMachineBase *m, int index, int which, Node *node, const StringName &wanted);
	/// The first node of an engine class at or under a node, for scripts. It stays in the record for the next question.
	static Node *find_under(Node *from, const String &kind, Dictionary record);

private:
	bool follows_movement() const;
};
