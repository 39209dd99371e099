// The kinds that change an animation which others have started: Stop Animation, Seek Animation and Set Animation Speed.
#pragma once

#include "kinds/kind.h"

class SCStopAnimationAction : public SCMachineAction {
	SC_KIND(SCStopAnimationAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER)

public:
	enum Mode : int { STOP, PAUSE, RESUME, TOGGLE };
	/// What _warn_stop has words for.
	enum Problem : int { NO_PLAYER, NOTHING_PAUSED };

	NodePath player_path;
	Mode mode = STOP;
	bool keep_state = false;

	String _summary() const override;
	void _warn_stop(SCMachineBase *m, int index, int which, Node *player);
};

class SCSeekAnimationAction : public SCMachineAction {
	SC_KIND(SCSeekAnimationAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER)

public:
	/// What _warn_seek has words for.
	enum Problem : int { NO_PLAYER, NO_CLIP, NOTHING_PLAYED, BEYOND_ITS_ENDS, A_TREE_PLAYS_IT };

	NodePath player_path;
	StringName animation_name;
	double seconds = 0;
	bool pause = false;

	String _summary() const override;
	TypedArray<StringName> _optional_names() const override;
	void _warn_seek(SCMachineBase *m, int index, int which, Node *node, const Variant &more, const Variant &length);
};

class SCSetAnimationSpeedAction : public SCMachineAction {
	SC_KIND(SCSetAnimationSpeedAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	/// What _warn_speed has words for.
	enum Problem : int { HAS_NO_SPEED, NO_PLAYER, A_TREE_PLAYS_IT };

	NodePath node_path;
	double speed_scale = 1;

	String _summary() const override;
	void _warn_speed(SCMachineBase *m, int index, int which, Node *node, Node *tree);
};
