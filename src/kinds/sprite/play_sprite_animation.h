// The Play Sprite Animation kind: plays one of a sprite's animations, for its own sake or to suit a character that moves.
#pragma once

#include "kinds/kind.h"

class SCPlaySpriteAnimationAction : public SCMachineAction {
	SC_KIND(SCPlaySpriteAnimationAction, SCMachineAction, .takes_time = true, .uses_run_mode = false,
			.begins_once = true)

public:
	/// What _warn_sprite has words for.
	enum Problem : int {
		NO_SPRITE,
		NOT_ANIMATED,
		NO_ANIMATION,
		NO_ANIMATION_OF_VARIABLE,
		NO_ANIMATION_FOR_MOVING,
		NOT_FORWARDS,
		NEVER_ENDS
	};

	NodePath sprite_path;
	StringName animation_name;
	StringName animation_variable;
	StringName when_moving;
	double speed = 1;
	bool backwards = false;
	bool from_the_start = true;
	bool wait_for_the_end = true;
	StringName finished_event;

	String _summary() const override;
	bool _finishes_as_it_starts() const override;
	bool _works_after_finishing() const override;
	TypedArray<StringName> _optional_names() const override;
	void _warn_sprite(SCMachineBase *m, int index, int which, Node *sprite, const StringName &wanted);

private:
	bool follows_movement() const;
};
