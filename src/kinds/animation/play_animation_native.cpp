// How Play Animation works while a machine runs.
//
// It plays a clip on entering. Then it waits for the end of that clip, follows the character's movement, or follows a
// variable. Who holds the player for a moment, for a hit that is felt or a menu, ends none of the three.
//
// Playing a clip that plays already cuts off the blend into it, so a follower only does that when the speed has changed,
// and not before the blend is over.
#include "kinds/animation/play_animation.h"
#include "kinds/found_node.h"
#include "kinds/playback.h"
#include "kinds/shapes.h"
#include "kinds/velocity.h"

#include <godot_cpp/classes/animation.hpp>
#include <godot_cpp/classes/animation_player.hpp>
#include <godot_cpp/classes/engine.hpp>

#include <algorithm>

namespace {

using enum SCPlayAnimationAction::Problem;

AnimationPlayer *player_for(SCMachineBase *machine, Object *action, int index) {
	return picked_or_found<AnimationPlayer>(machine, SC_SETTING(action, player_path), machine->slot(index));
}

/// Has a clip that ends go round, and only one that was changed here end again. It belongs to everybody who plays it.
void set_looping(const Ref<Animation> &clip, bool loops) {
	const StringName &looped_here = SC_NAME("_tallowmere_looped_here");
	if (clip.is_null() || Engine::get_singleton()->is_editor_hint()) {
		return;
	}
	if (loops && clip->get_loop_mode() == Animation::LOOP_NONE) {
		clip->set_loop_mode(Animation::LOOP_LINEAR);
		clip->set_meta(looped_here, true);
	} else if (!loops && clip->has_meta(looped_here)) {
		clip->set_loop_mode(Animation::LOOP_NONE);
		clip->remove_meta(looped_here);
	}
}

/// Below zero for a clip that is to run backwards. factor: for one that keeps up with a character.
float speed_to_play_at(SCMachineBase *machine, Object *action, int index, double factor = 1) {
	double speed = SC_SETTING(action, speed);
	if (!(speed > 0)) {
		if (is_new_problem(machine, index, NOT_FORWARDS)) {
			action->call(SC_NAME("_warn_play"), machine, index, (int)NOT_FORWARDS, Variant(), StringName());
		}
		speed = 1;
	}
	return (float)(speed * factor * ((bool)SC_SETTING(action, backwards) ? -1 : 1));
}

/// Everything is read before the clip starts: whoever hears of that may free the player and the machine.
void start(SCMachineBase *machine, Object *action, int index, AnimationPlayer *player, const StringName &clip,
		float speed) {
	const double blend = SC_SETTING(action, blend_seconds);
	Dictionary memory = machine->slot(index);
	memory[SC_NAME("started")] = clip;
	memory[SC_NAME("blend_left")] = blend;
	set_looping(player->get_animation(clip), SC_SETTING(action, loops));
	player->play(clip, blend, speed, speed < 0);
}

/// For the clip that plays already: has it go on with the speed that is wanted now.
void keep_in_step(SCMachineBase *machine, Object *action, int index, AnimationPlayer *player, const StringName &clip,
		float speed, double delta) {
	const float scale = player->get_speed_scale();
	Dictionary memory = machine->slot(index);
	const double blend_left = memory.get(SC_NAME("blend_left"), 0.0);
	if (blend_left > 0) {
		memory[SC_NAME("blend_left")] = blend_left - delta * std::abs(scale);
		return;
	}
	const Ref<Animation> played = player->get_animation(clip);
	set_looping(played, SC_SETTING(action, loops));
	if (scale == 0) {
		return;
	}
	const float now = player->get_playing_speed() / scale;
	if (played->get_loop_mode() == Animation::LOOP_PINGPONG) {
		speed = std::copysign(speed, now);
	}
	if (!Math::is_equal_approx(now, speed)) {
		player->play(clip, 0, speed, speed < 0);
	}
}

void warn_missing(
		SCMachineBase *machine, Object *action, int index, int which, AnimationPlayer *player, const StringName &clip) {
	Dictionary memory = machine->slot(index);
	if (memory.get(SC_NAME("missing"), Variant()) != Variant(clip)) {
		memory[SC_NAME("missing")] = clip;
		action->call(SC_NAME("_warn_play"), machine, index, which, player, clip);
	}
}

/// Plays what suits the character's movement. The first time it starts the clip in any case.
void follow_movement(SCMachineBase *machine, Object *action, int index, AnimationPlayer *player, double delta) {
	constexpr double SLOWEST = 0.25, FASTEST = 3;
	const Node *mover = machine_target(machine);
	const double walking = walking_speed_of(mover).value_or(0);
	const bool moves = walking > slowest_walk_of(mover);
	const StringName clip = moves ? SC_SETTING(action, when_moving) : SC_SETTING(action, animation_name);
	const double pace = SC_SETTING(action, pace);
	const float speed = speed_to_play_at(
			machine, action, index, moves && pace > 0 ? std::clamp(walking / pace, SLOWEST, FASTEST) : 1);
	const bool has_begun = machine->slot(index).has(SC_NAME("started"));
	if (has_begun && playback_of(player, clip) == SCPlayback::PLAYING) {
		keep_in_step(machine, action, index, player, clip, speed, delta);
	} else if (player->has_animation(clip)) {
		start(machine, action, index, player, clip, speed);
	} else {
		warn_missing(machine, action, index, NO_CLIP_FOR_MOVING, player, clip);
	}
}

/// Plays the clip that a variable names. One that has ended isn't played again before the variable names another.
void follow_variable(SCMachineBase *machine, Object *action, int index, AnimationPlayer *player, double delta) {
	const StringName clip = SC_SETTING(action, animation_name);
	const SCPlayback now = playback_of(player, clip);
	if (now == SCPlayback::PLAYING) {
		keep_in_step(machine, action, index, player, clip, speed_to_play_at(machine, action, index), delta);
	} else if (now == SCPlayback::REPLACED && player->has_animation(clip)) {
		start(machine, action, index, player, clip, speed_to_play_at(machine, action, index));
	} else if (now == SCPlayback::REPLACED) {
		warn_missing(machine, action, index, NO_CLIP_OF_VARIABLE, player, clip);
	}
}

struct PlayAnimation final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		if (!begin(machine, action, index) && machine->still_here()) {
			machine->finish(index);
		}
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		AnimationPlayer *player = player_for(machine, action, index);
		if (!player) {
			machine->finish(index);
			return;
		}
		const Dictionary from_variables = SC_SETTING(action, from_variables);
		const bool follows_movement = !((StringName)SC_SETTING(action, when_moving)).is_empty();
		const bool follows_variable = !from_variables.has(SC_NAME("when_moving")) &&
				from_variables.has(SC_NAME("animation_name")) && !(bool)SC_SETTING(action, wait_for_end);
		if (follows_movement || follows_variable) {
			if (playback_of(player) != SCPlayback::HELD) {
				(follows_movement ? follow_movement : follow_variable)(machine, action, index, player, delta);
			}
			return;
		}
		const StringName started = machine->slot(index).get(SC_NAME("started"), StringName());
		const SCPlayback now = playback_of(player, started);
		if (now != SCPlayback::PLAYING && now != SCPlayback::HELD) {
			machine->finish(index);
		} else if (now == SCPlayback::PLAYING && from_variables.has(SC_NAME("speed"))) {
			keep_in_step(machine, action, index, player, started, speed_to_play_at(machine, action, index), delta);
		}
	}

private:
	/// Answers whether there is an end to wait for.
	static bool begin(SCMachineBase *machine, Object *action, int index) {
		AnimationPlayer *player = player_for(machine, action, index);
		if (!player) {
			const NodePath path = SC_SETTING(action, player_path);
			action->call(SC_NAME("_warn_play"), machine, index, (int)NO_PLAYER,
					path.is_empty() ? nullptr : machine_node_at(machine, path), StringName());
			return false;
		}
		if (!((StringName)SC_SETTING(action, when_moving)).is_empty()) {
			follow_movement(machine, action, index, player, 0);
			return false;
		}
		const StringName clip = SC_SETTING(action, animation_name);
		if (!player->has_animation(clip)) {
			warn_missing(machine, action, index, NO_CLIP, player, clip);
			return false;
		}
		const bool waits = SC_SETTING(action, wait_for_end);
		const Ref<Animation> played = player->get_animation(clip);
		start(machine, action, index, player, clip, speed_to_play_at(machine, action, index));
		return waits && played->get_loop_mode() == Animation::LOOP_NONE;
	}
};

} // namespace

SC_NATIVES(play_animation) { register_native_action<PlayAnimation>("play_animation"); }
