// The words of the condition about animations and sounds; see the header.
#include "kinds/conditions/playing.h"

void SCPlayingCondition::_bind_methods() {
	using K = SCPlayingCondition;
	about<K>(
			"Ask what an animation or a sound is doing. It can check which state an AnimationTree is in, whether an "
			"AnimationPlayer, an animated sprite or a sound player is still playing, whether there is music on, or how "
			"far through a clip it is. It lets a state end when its animation or its sound has finished, with no "
			"guessed number of seconds.");
	setting<&K::test>(
			choices<K::Test>({{"TREE_IS_IN_STATE", "Tree Is In State"}, {"PLAYER_IS_PLAYING", "Player Is Playing"},
					{"PLAYER_PAST_FRACTION", "Player Past Fraction"}, {"SPRITE_IS_PLAYING", "Sprite Is Playing"},
					{"SOUND_IS_PLAYING", "Sound Is Playing"}, {"MUSIC_IS_PLAYING", "Music Is Playing"}}),
			"What to ask.");
	setting<&K::node_path>(
			"The AnimationTree, AnimationPlayer, animated sprite or sound player. Leave empty for Self when it is one, "
			"or the first one under Self, whatever it is called.")
			.shown_if([](const K &k) { return k.test != MUSIC_IS_PLAYING; });
	setting<&K::state_machine>(
			"The state machine inside the tree, for Tree Is In State, for a tree that holds several. When the tree's "
			"root is itself the state machine, as it usually is, it is found whatever this says.")
			.shown_for<&K::test>({TREE_IS_IN_STATE});
	setting<&K::animation_name>("The state or clip name asked about. Empty asks about whatever is playing.")
			.shown_if([](const K &k) { return k.test != SOUND_IS_PLAYING && k.test != MUSIC_IS_PLAYING; });
	setting<&K::fraction>(
			range("0.0,1.0,0.01"), "How far through the clip counts as past, from 0 for the start to 1 for the end.")
			.shown_for<&K::test>({PLAYER_PAST_FRACTION});
	ClassDB::bind_method(D_METHOD("_warn_playing", "m", "which", "node"), &K::_warn_playing);
}

String SCPlayingCondition::_summary() const {
	const bool is_any = animation_name.is_empty();
	switch (test) {
		case TREE_IS_IN_STATE: return vformat("Animation is %s", animation_name);
		case PLAYER_PAST_FRACTION: return vformat("Clip is %d%% through", nearest_whole(fraction * 100));
		case SPRITE_IS_PLAYING:
			return is_any ? String("The sprite is animating") : vformat("The sprite is playing %s", animation_name);
		case SOUND_IS_PLAYING: return "A sound is playing";
		case MUSIC_IS_PLAYING: return "Music is playing";
		default: return is_any ? String("Animation is playing") : vformat("%s is playing", animation_name);
	}
}

void SCPlayingCondition::_warn_playing(SCMachineBase *m, int which, Node *node) {
	static const char *const wanted[] = {"an AudioStreamPlayer, AudioStreamPlayer2D or AudioStreamPlayer3D",
			"an AnimatedSprite2D or AnimatedSprite3D", "an AnimationTree", "an AnimationPlayer"};
	if (which >= NO_SOUND_PLAYER && which <= NO_PLAYER) {
		const Node *there = node_path.is_empty() ? nullptr : machine_node_at(m, node_path);
		const String problem = node_path.is_empty() ? String("there is none at or under Self")
				: there
				? vformat("%s is a %s", there->get_name(), there->get_class())
				: vformat("Node points at %s, which is not there", with_what_is_held(name_in_line(node_path), this, m));
		say_warning(vformat("Playing check on %s wants %s to ask about, but %s, so the answer is always no. Pick one "
							"under Node.",
				name_of(m), wanted[which], problem));
	} else if (which == NO_STATE_MACHINE) {
		const String called = state_machine.is_empty() ? String() : vformat(" called %s", state_machine);
		say_warning(vformat("Playing check on %s: %s has no state machine%s to ask about. Pick its name under State "
							"Machine.",
				name_of(m), name_of(node), called));
	} else if (which == NO_STATE_PICKED) {
		say_warning(
				vformat("Playing check on %s: no state is named to ask whether %s is in it, so the answer is always "
						"no. Pick the state under Animation Name.",
						name_of(m), name_of(node)));
	}
}
