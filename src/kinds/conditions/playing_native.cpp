// How the condition about animations and sounds is answered while a machine runs.
#include "common/addon_script.h"
#include "kinds/animation_trees.h"
#include "kinds/conditions/playing.h"
#include "kinds/found_node.h"
#include "kinds/playback.h"
#include "kinds/shapes.h"

#include <godot_cpp/classes/animation_player.hpp>
#include <godot_cpp/classes/audio_stream_player.hpp>
#include <godot_cpp/classes/audio_stream_player2d.hpp>
#include <godot_cpp/classes/audio_stream_player3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>

namespace {

using Kind = SCPlayingCondition;

SCAddonScript music_script("tallowmere_music.gd");

bool is_music_on(const SCMachineBase *machine) {
	SceneTree *tree = machine->is_inside_tree() ? machine->get_tree() : nullptr;
	return tree && music_script.call(SC_NAME("is_playing"), tree).booleanize() &&
			!music_script.call(SC_NAME("is_paused"), tree).booleanize();
}

bool is_sound_player(const Node *node) {
	return Object::cast_to<AudioStreamPlayer>(node) || Object::cast_to<AudioStreamPlayer2D>(node) ||
			Object::cast_to<AudioStreamPlayer3D>(node);
}

/// Self, else the first sound player anywhere below it.
Node *sound_player_of(Node *self) {
	if (!self || is_sound_player(self)) {
		return self;
	}
	const TypedArray<Node> below = self->find_children("*", "", true, false);
	for (int64_t i = 0; i < below.size(); i++) {
		Node *node = live_node(below[i]);
		if (is_sound_player(node)) {
			return node;
		}
	}
	return nullptr;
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
	if (test == Kind::MUSIC_IS_PLAYING) {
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
	if (test == Kind::SOUND_IS_PLAYING) {
		const Node *player = node_or(&sound_player_of);
		return is_sound_player(player) ? player->get(SC_NAME("playing")).booleanize() : warn(Kind::NO_SOUND_PLAYER);
	}
	if (test == Kind::SPRITE_IS_PLAYING) {
		Node *sprite = node_or(&own_animated_sprite);
		return is_animated_sprite(sprite)
				? playback_of(sprite) == SCPlayback::PLAYING && (name.is_empty() || name == animation_on(sprite))
				: warn(Kind::NO_SPRITE);
	}
	const Dictionary memory = machine->condition_slot();
	if (test == Kind::TREE_IS_IN_STATE) {
		AnimationTree *tree = picked_or_found<AnimationTree>(machine, path, memory);
		const Ref<AnimationNodeStateMachinePlayback> playback =
				travel_playback_of(tree, SC_SETTING(condition, state_machine));
		if (playback.is_null()) {
			return warn(tree ? Kind::NO_STATE_MACHINE : Kind::NO_TREE, tree);
		}
		if (name.is_empty()) {
			warn(Kind::NO_STATE_PICKED, tree);
		}
		return playback->get_current_node() == name;
	}
	AnimationPlayer *player = picked_or_found<AnimationPlayer>(machine, path, memory);
	if (!player) {
		return warn(Kind::NO_PLAYER);
	}
	if (test == Kind::PLAYER_IS_PLAYING) {
		return player->is_playing() && (name.is_empty() || name == animation_on(player));
	}
	return is_past(player, name, SC_SETTING(condition, fraction));
}

} // namespace

SC_NATIVES(playing) { register_native_condition("SCPlayingCondition", &check_playing); }
