// The words of Stop Animation, Seek Animation and Set Animation Speed; see the header.
#include "kinds/animation/clips.h"

#include "kinds/summary_parts.h"

static const char PLAYER_TEXT[] = "The AnimationPlayer. Leave empty for Self when it is one, or the first "
								  "AnimationPlayer under Self, whatever it is called.";

// ---- Stop Animation ----

void SCStopAnimationAction::_bind_methods() {
	using K = SCStopAnimationAction;
	about<K>("Stop, pause or resume an AnimationPlayer. Think of a fan that stops turning, an alarm light that stops "
			 "flashing, a clip cut short when something interrupts it, or everything held still while a pause menu is "
			 "up. Play Animation starts a clip, and this is how one is stopped again. Stop goes back to the clip's "
			 "start, as Godot's AnimationPlayer.stop() does, unless Keep State is on. Pause holds it where it is, and "
			 "Resume plays it on from there.");
	setting<&K::player_path>(PLAYER_TEXT);
	setting<&K::mode>(
			choices<K::Mode>({{"STOP", "Stop"}, {"PAUSE", "Pause"}, {"RESUME", "Resume"}, {"TOGGLE", "Toggle"}}),
			"Stop ends the clip. Pause holds it where it is, Resume plays on from where Pause left it, and Toggle "
			"pauses a playing clip and resumes a paused one.");
	setting<&K::keep_state>("With Stop, keep the pose the clip had reached. Off, it goes back to how it began.")
			.shown_for<&K::mode>({STOP});
	ClassDB::bind_method(D_METHOD("_warn_stop", "m", "index", "which", "player"), &K::_warn_stop);
}

String SCStopAnimationAction::_summary() const {
	const String place = on_node(player_path);
	switch (mode) {
		case PAUSE: return "Pause the animation" + place;
		case RESUME: return "Resume the animation" + place;
		case TOGGLE: return "Pause or resume the animation" + place;
		default: return "Stop the animation" + place + (keep_state ? ", keeping its pose" : "");
	}
}

void SCStopAnimationAction::_warn_stop(SCMachineBase *m, int index, int which, Node *player) {
	if (which == NO_PLAYER) {
		complain(m, index, "there is no AnimationPlayer here to stop. Pick one under Player.");
	} else if (which == NOTHING_PAUSED && player) {
		complain(m, index, "%s has nothing paused to resume. Play Animation starts a clip.", player->get_name());
	}
}

// ---- Seek Animation ----

void SCSeekAnimationAction::_bind_methods() {
	using K = SCSeekAnimationAction;
	about<K>(
			"Jump a clip on an AnimationPlayer to a moment in it. Go back to the start to play a door's opening again "
			"from the top, straight to the end to show a chest already open when a saved game loads, or to a moment "
			"picked by a variable, such as a gauge's needle set by how full a tank is. The pose jumps there at once. A "
			"playing clip plays on from the new moment. Tick Pause to hold it there. Seconds of 0 rewinds it. Stop "
			"Sprite Animation's Show Frame does the same for an animated sprite.");
	setting<&K::player_path>(PLAYER_TEXT);
	setting<&K::animation_name>("The clip to jump in. Empty keeps the clip the player has now, playing or paused.");
	setting<&K::seconds>(SC::seconds(), "The moment to jump to, in seconds from the clip's start. 0 rewinds it.");
	setting<&K::pause>(
			"Hold the clip still at that moment, as Stop Animation's Pause does. Off, it plays on. Stop Animation's "
			"Resume plays it on from there.");
	ClassDB::bind_method(D_METHOD("_warn_seek", "m", "index", "which", "node", "more", "length"), &K::_warn_seek);
}

TypedArray<StringName> SCSeekAnimationAction::_optional_names() const { return Array::make(SC_NAME("animation_name")); }

String SCSeekAnimationAction::_summary() const {
	const String clip = animation_name.is_empty() ? String() : vformat(" %s", animation_name);
	const String end = on_node(player_path) + (pause ? ", paused" : "");
	if (Math::is_zero_approx(seconds) && is_typed_in(SC_NAME("seconds"))) {
		return vformat("Rewind the animation%s%s", clip, end);
	}
	return vformat("Jump the animation%s to %s s%s", clip, number(seconds), end);
}

void SCSeekAnimationAction::_warn_seek(
		SCMachineBase *m, int index, int which, Node *node, const Variant &more, const Variant &length) {
	const String name = name_of(node);
	if (which == NO_PLAYER) {
		complain(m, index, "there is no AnimationPlayer here to jump. Pick one under Player.");
	} else if (which == BEYOND_ITS_ENDS) {
		complain(m, index, "%s is %s s long, so %s s is not in it. It jumped to the %s instead.", more, number(length),
				number(seconds), seconds >= 0 ? "end" : "start");
	} else if (!node) {
		return;
	} else if (which == NO_CLIP) {
		complain(m, index, "%s has no animation called %s. Pick one from the list beside Animation Name.", name,
				animation_name);
	} else if (which == NOTHING_PLAYED) {
		complain(m, index,
				"%s has no clip to jump in, since none has been played. Pick one under Animation Name, or play one "
				"first with Play Animation.",
				name);
	} else if (const Node *tree = live_node(more); which == A_TREE_PLAYS_IT && tree) {
		complain(m, index,
				"%s is played by the AnimationTree %s, which decides what it shows, so jumping it changes nothing you "
				"can see. Use Set Tree Parameter or Travel To for a clip in an AnimationTree.",
				name, tree->get_name());
	}
}

// ---- Set Animation Speed ----

void SCSetAnimationSpeedAction::_bind_methods() {
	using K = SCSetAnimationSpeedAction;
	about<K>("Change how fast an animation plays while it plays. A fan can wind up as its power comes on, a walk can "
			 "speed up into a hurry, a coin can spin faster as a timer runs out, or everything can go into slow motion "
			 "while a power-up lasts. Play Animation sets the speed a clip starts at, and this changes it after that. "
			 "It sets the Speed Scale of an AnimationPlayer, an AnimatedSprite2D or an AnimatedSprite3D. That is the "
			 "speed everything it plays is multiplied by, from now on, this clip and every one after it, until it is "
			 "set again. 1 is as made.");
	setting<&K::node_path>(
			"The AnimationPlayer, AnimatedSprite2D or AnimatedSprite3D. Leave empty for Self when it is one, or the "
			"first one under Self, whatever it is called.");
	setting<&K::speed_scale>(
			"How fast it plays. 1 is as made, 2 twice as fast, 0.5 half as fast, and 0 holds it still. A negative "
			"number plays it backwards.");
	ClassDB::bind_method(D_METHOD("_warn_speed", "m", "index", "which", "node", "tree"), &K::_warn_speed);
}

String SCSetAnimationSpeedAction::_summary() const {
	return vformat("Animation speed %sx%s", number(speed_scale), on_node(node_path));
}

void SCSetAnimationSpeedAction::_warn_speed(SCMachineBase *m, int index, int which, Node *node, Node *tree) {
	if (which == HAS_NO_SPEED && node) {
		complain(m, index,
				"%s is a %s, which has no animation speed to set. Pick an AnimationPlayer, an AnimatedSprite2D or an "
				"AnimatedSprite3D under Node.",
				node->get_name(), node->get_class());
	} else if (which == NO_PLAYER) {
		complain(m, index,
				"there is no AnimationPlayer or animated sprite here to speed up or slow down. Pick one under Node.");
	} else if (which == A_TREE_PLAYS_IT && node && tree) {
		complain(m, index,
				"%s is played by the AnimationTree %s, which keeps its own speed, so this changes nothing you can see. "
				"Use a TimeScale node in the AnimationTree, set with Set Tree Parameter.",
				node->get_name(), tree->get_name());
	}
}
