// The words of Flip Sprite and Stop Sprite Animation; see the header.
#include "kinds/sprite/sprites.h"

#include "kinds/summary_parts.h"

// ---- Flip Sprite ----

void SCFlipSpriteAction::_bind_methods() {
	using K = SCFlipSpriteAction;
	about<K>("Turn a sprite around so it faces the way it is going. Most 2D characters are drawn facing one way and "
			 "flipped for the other. This does the flipping, on a Sprite2D or an AnimatedSprite2D (and their 3D "
			 "cousins). Left on Face The Way It Moves it watches the body every frame, so a character that turns "
			 "around turns its picture around too, with nothing else to set up. Flipped, Not Flipped and Toggle happen "
			 "once, as the state starts, whatever Run Mode says, so the state can go on to complete. Only the picture "
			 "turns. A marker beside it, such as the muzzle of a gun, stays on its side, so let Instantiate put shots "
			 "at Self with an Offset, which is in front of the character whichever way it faces.");
	const auto follows_something = [](const K &k) { return follows(k.how); };
	setting<&K::sprite_path>("The sprite to turn. Leave empty for Self, or a sprite directly under it.");
	setting<&K::how>(choices<K::How>({{"FACE_THE_WAY_IT_MOVES", "Face The Way It Moves"},
							 {"FACE_A_DIRECTION", "Face A Direction"}, {"FLIPPED", "Flipped"},
							 {"NOT_FLIPPED", "Not Flipped"}, {"TOGGLE", "Toggle"}}),
			"What decides which way it faces.");
	setting<&K::body_path>(
			"The body whose movement to follow, for Face The Way It Moves. Leave empty for Self, the node this Machine "
			"works on.")
			.shown_for<&K::how>({FACE_THE_WAY_IT_MOVES});
	setting<&K::direction_variable>("The variable holding the direction to face, for Face A Direction.")
			.shown_for<&K::how>({FACE_A_DIRECTION});
	setting<&K::up_and_down>("Turn it upside down instead of left to right.");
	setting<&K::drawn_facing_right>(
			"The artwork faces right as it was drawn. Untick it if your art is drawn facing left, and everything turns "
			"the other way.")
			.shown_if(follows_something);
	setting<&K::least_speed>(SC::distance(),
			"How fast it has to be moving before it counts as changing direction, so it does not flicker when it is "
			"nearly still.")
			.shown_if(follows_something);
	ClassDB::bind_method(D_METHOD("_warn_flip", "m", "index", "which", "sprite"), &K::_warn_flip);
}

bool SCFlipSpriteAction::_repeats() const { return SCMachineAction::_repeats() && follows(how); }

String SCFlipSpriteAction::_summary() const {
	const String place = sprite_path.is_empty() ? String() : ": " + name_in_line(sprite_path);
	switch (how) {
		case FACE_A_DIRECTION: return vformat("Face %s%s", direction_variable, place);
		case FLIPPED: return vformat("Turn %s around", name_in_line(sprite_path, "the sprite"));
		case NOT_FLIPPED: return "Face the way it was drawn" + place;
		case TOGGLE: return "Swap which way it faces" + place;
		default: return "Face the way it moves" + place;
	}
}

void SCFlipSpriteAction::_warn_flip(SCMachineBase *m, int index, int which, Node *sprite) {
	if (which == NO_SPRITE) {
		complain(m, index,
				"there is no sprite at Self or directly under it to turn. Pick a Sprite2D, AnimatedSprite2D, Sprite3D "
				"or AnimatedSprite3D under Sprite.");
	} else if (which == NOTHING_AT_PATH) {
		complain(m, index, "Sprite points at %s, which is not there. Pick the sprite again under Sprite.",
				name_in_line(sprite_path));
	} else if (which == CANNOT_FLIP && sprite) {
		complain(m, index,
				"%s is a %s, which cannot be flipped. Pick a Sprite2D, AnimatedSprite2D, Sprite3D or AnimatedSprite3D "
				"under Sprite.",
				sprite->get_name(), sprite->get_class());
	} else if (which == NO_BODY) {
		complain(m, index,
				"Body points at %s, which is not there, so there is no movement to follow. Pick the body again under "
				"Body.",
				name_in_line(body_path));
	}
}

// ---- Stop Sprite Animation ----

void SCStopSpriteAnimationAction::_bind_methods() {
	using K = SCStopSpriteAnimationAction;
	about<K>("Stop, pause or resume an animated sprite, or hold it on one of its frames. Think of a coin that stops "
			 "spinning once taken, a character frozen mid-step while a pause menu is up, or a switch drawn as frame 0 "
			 "off and frame 1 on. It works on an AnimatedSprite2D or an AnimatedSprite3D. Play Sprite Animation starts "
			 "an animation, and this is how one is stopped again. Stop goes back to the first frame, as Godot's stop() "
			 "does. Pause holds it where it is, and Resume plays on from there.");
	setting<&K::sprite_path>(
			"The AnimatedSprite2D or AnimatedSprite3D. Leave empty for Self, or an animated sprite directly under it.");
	setting<&K::mode>(choices<K::Mode>({{"STOP", "Stop"}, {"PAUSE", "Pause"}, {"RESUME", "Resume"},
							  {"TOGGLE", "Toggle"}, {"SHOW_FRAME", "Show Frame"}}),
			"Stop ends the animation on its first frame. Pause holds it where it is, Resume plays on from there, and "
			"Toggle pauses a playing one and resumes a paused one. Show Frame holds the frame below.");
	setting<&K::animation_name>("For Show Frame, the animation to show a frame of. Empty keeps the one the sprite has.")
			.shown_for<&K::mode>({SHOW_FRAME});
	setting<&K::frame>(range("0,100,1,or_greater,hide_slider"), "For Show Frame, the frame to hold, counting from 0.")
			.shown_for<&K::mode>({SHOW_FRAME});
	ClassDB::bind_method(
			D_METHOD("_warn_sprite_stop", "m", "index", "which", "sprite", "named", "count"), &K::_warn_sprite_stop);
}

TypedArray<StringName> SCStopSpriteAnimationAction::_optional_names() const {
	return Array::make(SC_NAME("animation_name"));
}

String SCStopSpriteAnimationAction::_summary() const {
	const String place = on_node(sprite_path);
	const String of = animation_name.is_empty() ? String() : vformat(" of %s", animation_name);
	switch (mode) {
		case PAUSE: return "Pause the sprite" + place;
		case RESUME: return "Resume the sprite" + place;
		case TOGGLE: return "Pause or resume the sprite" + place;
		case SHOW_FRAME: return vformat("Show frame %d%s%s", frame, of, place);
		default: return "Stop the sprite" + place;
	}
}

void SCStopSpriteAnimationAction::_warn_sprite_stop(
		SCMachineBase *m, int index, int which, Node *sprite, const Variant &named, const Variant &count) {
	const String name = name_of(sprite);
	if (which == NO_SPRITE) {
		complain(m, index, "there is no AnimatedSprite2D or AnimatedSprite3D here to stop. Pick one under Sprite.");
	} else if (which == NOT_ANIMATED && sprite) {
		complain(m, index,
				"%s is not an AnimatedSprite2D or AnimatedSprite3D, so there is nothing to stop. Pick an animated "
				"sprite under Sprite.",
				name);
	} else if (which == NO_ANIMATION && sprite) {
		const Variant missing = animation_name.is_empty() ? sprite->get(SC_NAME("animation")) : Variant(animation_name);
		complain(m, index, "%s has no animation called %s. Pick one from the list beside Animation Name.", name,
				missing);
	} else if (which == NO_FRAME) {
		const int64_t frames = count;
		complain(m, index, "%s has %d frames, counted from 0, so frame %d is not one of them. The last is %d.", named,
				frames, frame, frames - 1);
	}
}
