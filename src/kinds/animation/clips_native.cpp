// How Stop Animation, Seek Animation and Set Animation Speed work while a machine runs.
#include "common/twins.h"
#include "kinds/action_shapes.h"
#include "kinds/animation/clips.h"
#include "world/animation_trees.h"
#include "world/found_node.h"
#include "world/playback.h"

#include <godot_cpp/classes/animated_sprite2d.hpp>
#include <godot_cpp/classes/animated_sprite3d.hpp>
#include <godot_cpp/classes/animation.hpp>
#include <godot_cpp/classes/animation_player.hpp>

#include <algorithm>

namespace {

AnimationPlayer *player_for(SCMachineBase *machine, Object *action, int index) {
	return picked_or_found<AnimationPlayer>(machine, SC_SETTING(action, player_path), machine->slot(index));
}

// ---- Stop Animation ----

struct StopAnimation final : SCNativeAction {
	using K = SCStopAnimationAction;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		machine->finish(index);
		AnimationPlayer *player = player_for(machine, action, index);
		if (!player) {
			action->call(SC_NAME("_warn_stop"), machine, index, (int)K::NO_PLAYER, Variant());
			return;
		}
		stop(machine, action, index, player);
	}

private:
	static void stop(SCMachineBase *machine, Object *action, int index, AnimationPlayer *player) {
		const int mode = SC_SETTING(action, mode);
		if (mode == K::STOP) {
			player->stop(SC_SETTING(action, keep_state));
		} else if (mode != K::RESUME && (mode != K::TOGGLE || player->is_playing())) {
			hold_animation(player);
		} else if (player->get_assigned_animation().is_empty()) {
			action->call(SC_NAME("_warn_stop"), machine, index, (int)K::NOTHING_PAUSED, player);
		} else if (!player->is_playing()) {
			release_animation(player);
		}
	}
};

// ---- Seek Animation ----

struct SeekAnimation final : SCNativeAction {
	using enum SCSeekAnimationAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		machine->finish(index);
		if (AnimationPlayer *player = player_for(machine, action, index)) {
			seek(machine, action, index, player);
		} else {
			action->call(SC_NAME("_warn_seek"), machine, index, (int)NO_PLAYER, Variant(), Variant(), Variant());
		}
	}

private:
	static void seek(SCMachineBase *machine, Object *action, int index, AnimationPlayer *player) {
		const auto warn = [&](int which, const Variant &more = Variant(), const Variant &length = Variant()) {
			action->call(SC_NAME("_warn_seek"), machine, index, which, player, more, length);
		};
		const StringName named = SC_SETTING(action, animation_name);
		if (!named.is_empty() && !player->has_animation(named)) {
			warn(NO_CLIP);
			return;
		}
		const StringName clip = named.is_empty() ? StringName(player->get_assigned_animation()) : named;
		if (clip.is_empty()) {
			warn(NOTHING_PLAYED);
			return;
		}
		const Ref<Animation> sought = player->has_animation(clip) ? player->get_animation(clip) : Ref<Animation>();
		const double length = sought.is_valid() ? sought->get_length() : 0;
		const double seconds = SC_SETTING(action, seconds);
		if (!(seconds >= 0 && seconds <= length)) {
			warn(BEYOND_ITS_ENDS, clip, length);
		}
		if (AnimationTree *tree = tree_that_drives(player)) {
			warn(A_TREE_PLAYS_IT, tree);
		}
		const double moment = seconds > 0 ? std::min(seconds, length) : 0;
		const bool stays_there =
				moment >= length && sought.is_valid() && sought->get_loop_mode() == Animation::LOOP_NONE;
		jump(player, clip, moment, SC_SETTING(action, pause), stays_there);
	}

	/// Whoever hears that a clip begins, or is called by one, may free the player.
	static void jump(AnimationPlayer *player, const StringName &clip, double moment, bool pause, bool stays_there) {
		const uint64_t id = player->get_instance_id();
		const auto is_gone = [id] { return !ObjectDB::get_instance(id); };
		const bool was_playing = player->is_playing();
		if (!was_playing || animation_on(player) != clip) {
			player->play(clip);
			if (is_gone()) {
				return;
			}
			player->pause();
		}
		player->seek(moment, true);
		if (is_gone()) {
			return;
		}
		if (pause && player->is_playing()) {
			hold_animation(player);
		} else if (!pause && was_playing && !player->is_playing() && !stays_there) {
			// An empty name plays the same clip on. From its end it would begin anew.
			player->play();
			return;
		}
		if (!player->is_playing()) {
			note_held(player, !stays_there);
		}
	}
};

// ---- Set Animation Speed ----

/// It reads nothing, but ends as those do that read.
struct SetAnimationSpeed final : SCReadingAction {
	using enum SCSetAnimationSpeedAction::Problem;

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const auto warn = [&](int which, Node *node = nullptr, Node *tree = nullptr) {
			warn_action_once(machine, action, index, SC_NAME("_warn_speed"), which, node, tree);
		};
		const NodePath path = SC_SETTING(action, node_path);
		Node *node = path.is_empty() ? found_below(machine_target(machine), machine->slot(index))
									 : machine_node_at(machine, path);
		const float speed = SC_SETTING(action, speed_scale);
		if (AnimationPlayer *player = Object::cast_to<AnimationPlayer>(node)) {
			Dictionary memory = machine->slot(index);
			if (!memory.has(SC_NAME("looked_for_tree"))) {
				memory[SC_NAME("looked_for_tree")] = true;
				if (AnimationTree *tree = tree_that_drives(player)) {
					warn(A_TREE_PLAYS_IT, player, tree);
				}
			}
			player->set_speed_scale(speed);
		} else if (!with_twin<AnimatedSprite2D, AnimatedSprite3D>(
						   node, [&](auto *sprite) { sprite->set_speed_scale(speed); })) {
			warn(node ? HAS_NO_SPEED : NO_PLAYER, node);
		}
	}

private:
	static Node *found_below(Node *self, const Dictionary &memory) {
		if (is_animated_sprite(self)) {
			return self;
		}
		if (Node *player = remembered_node_of<AnimationPlayer>(self, memory)) {
			return player;
		}
		Node *flat = remembered_node_of<AnimatedSprite2D>(self, memory);
		return flat ? flat : remembered_node_of<AnimatedSprite3D>(self, memory);
	}
};

} // namespace

SC_NATIVES(clips) {
	register_native_action<StopAnimation>("stop_animation");
	register_native_action<SeekAnimation>("seek_animation");
	register_native_action<SetAnimationSpeed>("set_animation_speed");
}
