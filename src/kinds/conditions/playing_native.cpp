// How the condition about animations and sounds is answered while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/conditions/playing.h"
#include "world/animation_trees.h"
#include "world/found_node.h"
#include "world/playback.h"
#include "world/sound_players.h"
#include "world/sounds.h"

#include <godot_cpp/classes/animation_player.hpp>

namespace {

bool is_music_on(const SCMachineBase *machine) {
	return ask_music(machine, SC_NAME("is_playing")).booleanize() &&
			!ask_music(machine, SC_NAME("is_paused")).booleanize();
}

/// One that was stopped or has ended is past every fraction, and one that is held stands where it is.
bool is_past(AnimationPlayer *player, const StringName &named, double fraction) {
	const StringName assigned = animation_on(player);
	if (assigned.is_empty() || (!named.is_empty() && named != assigned)) {
		return false;
	}
	if (playback_of(player) == SCPlayback::ENDED) {
		return true;
	}
	const double length = player->get_current_animation_length();
	return length <= 0 || player->get_current_animation_position() / length >= fraction;
}

bool check_playing(SCMachineBase *machine, Object *condition) {
	const int test = SC_SETTING(condition, test);
	if (test == SCPlayingCondition::MUSIC_IS_PLAYING) {
		return is_music_on(machine);
	}
	const auto warn = [&](int which, Node *node = nullptr) {
		warn_condition_once(machine, condition, SC_NAME("_warn_playing"), which, node);
		return false;
	};
	const NodePath path = SC_SETTING(condition, node_path);
	const StringName name = SC_SETTING(condition, animation_name);
	const auto node_or = [&](Node *(*found)(Node *)) {
		return path.is_empty() ? found(machine_target(machine)) : machine_node_at(machine, path);
	};
	if (test == SCPlayingCondition::SOUND_IS_PLAYING) {
		const Node *player = node_or(&first_sound_player);
		return is_sound_player(player) ? player->get(SC_NAME("playing")).booleanize()
									   : warn(SCPlayingCondition::NO_SOUND_PLAYER);
	}
	if (test == SCPlayingCondition::SPRITE_IS_PLAYING) {
		Node *sprite = node_or(&own_animated_sprite);
		return is_animated_sprite(sprite)
				? playback_of(sprite) == SCPlayback::PLAYING && (name.is_empty() || has_animation_on(sprite, name))
				: warn(SCPlayingCondition::NO_SPRITE);
	}
	const Dictionary memory = machine->condition_slot();
	if (test == SCPlayingCondition::TREE_IS_IN_STATE) {
		AnimationTree *tree = picked_or_found<AnimationTree>(machine, path, memory);
		const Ref<AnimationNodeStateMachinePlayback> playback =
				travel_playback_of(tree, SC_SETTING(condition, state_machine));
		if (playback.is_null()) {
			return warn(tree ? SCPlayingCondition::NO_STATE_MACHINE : SCPlayingCondition::NO_TREE, tree);
		}
		if (name.is_empty()) {
			warn(SCPlayingCondition::NO_STATE_PICKED, tree);
		}
		return playback->get_current_node() == name;
	}
	AnimationPlayer *player = picked_or_found<AnimationPlayer>(machine, path, memory);
	if (!player) {
		return warn(SCPlayingCondition::NO_PLAYER);
	}
	if (test == SCPlayingCondition::PLAYER_IS_PLAYING) {
		return player->is_playing() && (name.is_empty() || name == animation_on(player));
	}
	return is_past(player, name, SC_SETTING(condition, fraction));
}

} // namespace

SC_NATIVES(playing) { register_native_condition("SCPlayingCondition", &check_playing); }
