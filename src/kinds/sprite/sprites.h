// The kinds that change a sprite as it shows: Flip Sprite and Stop Sprite Animation.
#pragma once

#include "kinds/kind.h"

class SCFlipSpriteAction : public SCMachineAction {
	SC_KIND(SCFlipSpriteAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING,
			.every_frame_at_first = true)

public:
	enum How : int { FACE_THE_WAY_IT_MOVES, FACE_A_DIRECTION, FLIPPED, NOT_FLIPPED, TOGGLE };
	/// What _warn_flip has words for.
	enum Problem : int { NO_SPRITE, NOTHING_AT_PATH, CANNOT_FLIP, NO_BODY };

	NodePath sprite_path;
	How how = FACE_THE_WAY_IT_MOVES;
	NodePath body_path;
	StringName direction_variable;
	bool up_and_down = false;
	bool drawn_facing_right = true;
	double least_speed = 0.01;

	String _summary() const override;
	bool _repeats() const override;
	void _warn_flip(SCMachineBase *m, int index, int which, Node *sprite);

	/// Whether it follows something, rather than turning the sprite once.
	static constexpr bool follows(int how) { return how <= FACE_A_DIRECTION; }
};

class SCStopSpriteAnimationAction : public SCMachineAction {
	SC_KIND(SCStopSpriteAnimationAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER)

public:
	enum Mode : int { STOP, PAUSE, RESUME, TOGGLE, SHOW_FRAME };
	/// What _warn_sprite_stop has words for.
	enum Problem : int { NO_SPRITE, NOT_ANIMATED, NO_ANIMATION, NO_FRAME };

	NodePath sprite_path;
	Mode mode = STOP;
	StringName animation_name;
	int64_t frame = 0;

	String _summary() const override;
	TypedArray<StringName> _optional_names() const override;
	void _warn_sprite_stop(
			SCMachineBase *m, int index, int which, Node *sprite, const Variant &named, const Variant &count);
};
