// The condition about animations and sounds.
#pragma once

#include "kinds/kind.h"

class SCPlayingCondition : public SCMachineCondition {
	SC_CONDITION(SCPlayingCondition)

public:
	enum Test : int {
		TREE_IS_IN_STATE,
		PLAYER_IS_PLAYING,
		PLAYER_PAST_FRACTION,
		SPRITE_IS_PLAYING,
		SOUND_IS_PLAYING,
		MUSIC_IS_PLAYING,
	};
	/// What _warn_playing has words for.
	enum Problem : int { NO_SOUND_PLAYER, NO_SPRITE, NO_TREE, NO_PLAYER, NO_STATE_MACHINE, NO_STATE_PICKED };

	Test test = PLAYER_IS_PLAYING;
	NodePath node_path;
	StringName state_machine = "StateMachine";
	StringName animation_name;
	double fraction = 0.9;

	String _summary() const override;
	void _warn_playing(SCMachineBase *m, int which, Node *node);
};
