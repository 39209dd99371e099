// The words of Play Sprite Animation; see the header.
#include "kinds/sprite/play_sprite_animation.h"

#include "kinds/summary_parts.h"

void SCPlaySpriteAnimationAction::_bind_methods() {
	using K = SCPlaySpriteAnimationAction;
	about<K>("Play one of a sprite's animations, such as walk, jump, attack or die. This is how a 2D game animates. An "
			 "AnimatedSprite2D holds a set of named animations made of frames, and this plays one by name. It works on "
			 "an AnimatedSprite3D too, for a game that draws flat art in a 3D world. Left to wait for the end, the "
			 "state finishes when the animation does, so a transition on FINISHED carries straight on into the next "
			 "thing. An animation set to loop never ends, and with one of those the action finishes at once. With When "
			 "Moving set, such as run, that plays while the character moves and the one in Animation Name, such as "
			 "idle, while it stands still. One state that both stands and runs, as a player on the ground does, then "
			 "looks right either way. A character drawn from several sides, \"walk down-left\", \"walk up-right\", "
			 "plays walk, and the side that faces the way it goes is the one shown.");
	const auto has_an_end = [](const K &k) { return !k.follows_movement(); };
	setting<&K::sprite_path>(
			"The AnimatedSprite2D or AnimatedSprite3D. Leave empty for Self, or an animated sprite directly under it.");
	setting<&K::animation_name>("The animation to play, as it is named in the sprite's frames.");
	setting<&K::animation_variable>(
			"Read the animation's name from this variable instead, so one state can play whichever is called for.");
	setting<&K::when_moving>("Played while the character is moving, such as run, and the one in Animation Name again "
							 "once it stands still. Empty always plays the one in Animation Name. The state carries on "
							 "at once, and this keeps switching for as long as it runs.");
	setting<&K::speed>("How fast to play it, as a multiple of the speed it was made at. 2 is twice as fast.");
	setting<&K::backwards>("Play it backwards, from the last frame to the first.");
	setting<&K::from_the_start>("Start it again from the first frame, even if it is already playing.");
	setting<&K::wait_for_the_end>("Wait for the animation to end before finishing. Off finishes at once and lets it "
								  "play on while the state carries on.")
			.shown_if(has_an_end);
	setting<&K::finished_event>(
			"Event sent when the animation ends, whether or not the state waited for it, as long as the state that "
			"played it is still running. Empty sends nothing. A looping animation never ends, so it never sends this.")
			.shown_if(has_an_end);
	ClassDB::bind_method(D_METHOD("_warn_sprite", "m", "index", "which", "sprite", "wanted"), &K::_warn_sprite);
}

bool SCPlaySpriteAnimationAction::follows_movement() const {
	return !when_moving.is_empty() || !is_typed_in(SC_NAME("when_moving"));
}

bool SCPlaySpriteAnimationAction::_finishes_as_it_starts() const {
	return (!wait_for_the_end && is_typed_in(SC_NAME("wait_for_the_end"))) || follows_movement();
}
bool SCPlaySpriteAnimationAction::_works_after_finishing() const {
	return follows_movement() || (!animation_variable.is_empty() && !wait_for_the_end);
}
TypedArray<StringName> SCPlaySpriteAnimationAction::_optional_names() const {
	return Array::make(SC_NAME("when_moving"), SC_NAME("finished_event"));
}

String SCPlaySpriteAnimationAction::_summary() const {
	const String moving = when_moving.is_empty() ? String() : vformat(", %s when moving", when_moving);
	return vformat("Play %s%s%s", animation_variable.is_empty() ? animation_name : animation_variable, moving,
			on_node(sprite_path));
}

void SCPlaySpriteAnimationAction::_warn_sprite(
		SCMachineBase *m, int index, int which, Node *sprite, const StringName &wanted) {
	const String name = name_of(sprite);
	const String lacks = vformat("%s has no animation called %s", name, wanted);
	if (which == NO_SPRITE) {
		complain(m, index,
				"there is no AnimatedSprite2D or AnimatedSprite3D here to play. Add one as a child node, or pick one "
				"under Sprite.");
	} else if (which == NOT_FORWARDS) {
		complain(m, index,
				" has Speed set to %s. Speed is how many times the animation's own speed to play at, so it has to be "
				"above zero, and it plays at its own speed instead. To run it the other way, tick Backwards.",
				number(speed));
	} else if (!sprite) {
		return;
	} else if (which == NOT_ANIMATED) {
		complain(m, index,
				"%s is not an AnimatedSprite2D or AnimatedSprite3D, so it has no animations to play. Pick an animated "
				"sprite under Sprite.",
				name);
	} else if (which == NO_ANIMATION) {
		complain(m, index, "%s. Pick one from the list beside Animation Name.", lacks);
	} else if (which == NO_ANIMATION_OF_VARIABLE) {
		complain(m, index, "%s, which %s now says. Give the sprite one by that name, or change what %s holds.", lacks,
				animation_variable, animation_variable);
	} else if (which == NEVER_ENDS) {
		const String outcome = finished_event.is_empty() ? String("its state went on before it could be seen")
														 : vformat("%s is never sent", finished_event);
		complain(m, index, "%s loops, so it never ends, and %s. Switch its looping off in the SpriteFrames panel.",
				wanted, outcome);
	} else if (which == NO_ANIMATION_FOR_MOVING) {
		complain(m, index, "%s. Pick one from the list beside %s.", lacks,
				wanted == when_moving ? "When Moving" : "Animation Name");
	}
}
