// How Play Animation works while a machine runs.
//
// It plays a clip on entering. Then it waits for the end of that clip, follows the character's movement, or follows a
// variable. Who holds the player for a moment, for a hit that is felt or a menu, ends none of the three. A follower leaves the
// attacks of others alone.
//
// Playing a clip that plays already cuts off the blend into it, so a follower only does that when the speed has changed,
// and not before the blend is over.
#include "common/helper_of.h"
#include "common/own_memory.h"
#include "kinds/action_shapes.h"
#include "kinds/animation/play_animation.h"
#include "world/animation_trees.h"
#include "world/found_node.h"
#include "world/own_copies.h"
#include "world/playback.h"
#include "world/shared_figure.h"
#include "world/velocity.h"

#include <godot_cpp/classes/animation.hpp>
#include <godot_cpp/classes/animation_library.hpp>
#include <godot_cpp/classes/animation_player.hpp>
#include <godot_cpp/classes/engine.hpp>

#include <algorithm>
#include <optional>

namespace {

/// Gives the player a copy of the clip that it shares with nobody, in a library of its own.
Ref<Animation> own_clip(AnimationPlayer *player, const StringName &name) {
	const String path = name;
	const int64_t slash = path.find("/");
	const StringName library_name = slash < 0 ? StringName() : StringName(path.left(slash));
	const StringName clip_name = slash < 0 ? name : StringName(path.substr(slash + 1));
	const Ref<AnimationLibrary> shared = player->get_animation_library(library_name);
	const Ref<AnimationLibrary> own = own_copy_for(player, shared, SC_NAME("tallowmere_own_library"));
	const Ref<Animation> shared_clip = own->get_animation(clip_name);
	const Ref<Animation> clip = own_copy_for(player, shared_clip, SC_NAME("tallowmere_own_clip"));
	if (clip == shared_clip && own == shared) {
		return clip;
	}
	const bool was_playing = player->is_playing();
	const StringName played = player->get_assigned_animation();
	const double place = was_playing ? player->get_current_animation_position() : 0;
	own->add_animation(clip_name, clip);
	if (own != shared) {
		player->remove_animation_library(library_name);
		player->add_animation_library(library_name, own);
	}
	if (was_playing && !player->is_playing()) {
		// The engine may stop what plays when a library goes, and then there is nothing to blend from. For the game nothing has
		// begun.
		player->set_block_signals(true);
		player->play(played, 0);
		player->seek(place, true);
		player->set_block_signals(false);
	}
	return clip;
}

/// Has a clip that ends go round, and only one that was changed here end again. Others who play it don't notice. Answers
/// whether it ends now.
bool set_looping(AnimationPlayer *player, const StringName &name, bool loops) {
	const StringName &looped_here = SC_NAME("_tallowmere_looped_here");
	Ref<Animation> clip = player->get_animation(name);
	const bool ends = clip->get_loop_mode() == Animation::LOOP_NONE, was_changed = clip->has_meta(looped_here);
	// A duplicated player begins with the clips of the first one.
	const bool is_anothers = was_changed && !is_marked_for(player, clip.ptr(), looped_here);
	if (!(loops ? ends || is_anothers : was_changed) || Engine::get_singleton()->is_editor_hint()) {
		return ends;
	}
	clip = own_clip(player, name);
	clip->set_loop_mode(loops ? Animation::LOOP_LINEAR : Animation::LOOP_NONE);
	if (loops) {
		mark_for(player, clip.ptr(), looped_here);
	} else {
		clip->remove_meta(looped_here);
	}
	return !loops;
}

/// For the record of a scene.
void loop_clip(AnimationPlayer *player, const StringName &clip, bool loops) {
	if (player && player->has_animation(clip)) {
		set_looping(player, clip, loops);
	}
}

/// The clip that was started, whether it was to loop, and how long it still blends.
struct Started {
	static constexpr bool OUTLASTS_SCENE = true;
	std::optional<StringName> clip;
	std::optional<bool> loops;
	double blend_left = 0;
	/// The player, for an action that searches it.
	Variant player;

	static void each(auto &&field) {
		field(SC_NAME("started"), &Started::clip);
		field(SC_NAME("loops"), &Started::loops);
		field(SC_NAME("blend_left"), &Started::blend_left);
		field(SC_NAME("found_AnimationPlayer"), &Started::player);
	}
};

/// One call of the action, with the player that it works on. As soon as a clip starts, the player and the machine may be
/// freed by whoever hears of it.
class Call {
	SCMachineBase *const machine;
	Object *const action;
	const int index;
	Started &memory;

public:
	/// Null when there is none.
	AnimationPlayer *const player;

	Call(SCMachineBase *machine, Object *action, int index) :
			machine(machine), action(action), index(index), memory(machine->memory<Started>(index)),
			player(picked_or_found<AnimationPlayer>(machine, SC_SETTING(action, player_path), memory.player)) {}

	StringName started() const { return memory.clip.value_or(StringName()); }

	void warn(int which, Node *node, const StringName &clip = StringName()) const {
		action->call(SC_NAME("_warn_play"), machine, index, which, node, clip);
	}
	void warn_missing(int which, const StringName &clip) const {
		if (is_newly_missing(machine, index, clip)) {
			warn(which, player, clip);
		}
	}

	/// Looked for only once, since that takes a search.
	void warn_of_tree() const {
		constexpr int WHICH = SCPlayAnimationAction::A_TREE_PLAYS_IT;
		const AnimationTree *tree = machine->warn_once(action, WHICH) ? tree_that_drives(player) : nullptr;
		if (tree) {
			warn(WHICH, player, tree->get_name());
		}
	}

	/// Below zero for a clip that is to run backwards. factor: for one that keeps up with a character.
	float speed(double factor = 1) const {
		double speed = SC_SETTING(action, speed);
		if (!(speed > 0)) {
			if (is_new_problem(machine, index, SCPlayAnimationAction::NOT_FORWARDS)) {
				warn(SCPlayAnimationAction::NOT_FORWARDS, nullptr);
			}
			speed = 1;
		}
		return (float)(speed * factor * ((bool)SC_SETTING(action, backwards) ? -1 : 1));
	}

	/// Answers whether the clip will end by itself.
	bool start(const StringName &clip, float speed) {
		const double blend = SC_SETTING(action, blend_seconds);
		const bool loops = SC_SETTING(action, loops);
		memory.clip = clip;
		memory.loops = loops;
		memory.blend_left = blend;
		const bool ends = set_looping(player, clip, loops);
		note_held(player, false);
		player->play(clip, blend, speed, speed < 0);
		return ends;
	}

	/// For the clip that plays already: has it go on as it is wanted now.
	void keep_in_step(const StringName &clip, float speed, double delta) {
		const float scale = player->get_speed_scale();
		if (memory.blend_left > 0) {
			memory.blend_left -= delta * std::abs(scale);
			return;
		}
		const bool loops = SC_SETTING(action, loops);
		const float now = scale == 0 ? speed : player->get_playing_speed() / scale;
		if (Math::is_equal_approx(now, speed) && loops == memory.loops.value_or(loops)) {
			return;
		}
		memory.loops = loops;
		set_looping(player, clip, loops);
		if (player->get_animation(clip)->get_loop_mode() == Animation::LOOP_PINGPONG) {
			// It turns by itself.
			speed = std::copysign(speed, now);
		}
		player->play(clip, 0, speed, speed < 0);
	}

	/// Plays what suits the character's movement. The first time it starts the clip in any case.
	void follow_movement(const StringName &when_moving, double delta) {
		constexpr double SLOWEST = 0.25, FASTEST = 3;
		const Node *mover = machine_target(machine);
		const double walking = walking_speed_of(mover).value_or(0);
		const bool moves = walking > slowest_walk_of(mover);
		if (!may_follow(machine, player, started(), moves)) {
			return;
		}
		const StringName clip = moves ? when_moving : (StringName)SC_SETTING(action, animation_name);
		const double pace = SC_SETTING(action, pace);
		const float speed_now = speed(moves && pace > 0 ? std::clamp(walking / pace, SLOWEST, FASTEST) : 1);
		if (player->is_playing() && animation_on(player) == clip && memory.clip) {
			keep_in_step(clip, speed_now, delta);
		} else if (player->has_animation(clip)) {
			start(clip, speed_now);
		} else {
			warn_missing(SCPlayAnimationAction::NO_CLIP_FOR_MOVING, clip);
		}
	}

	/// Plays the clip that a variable names. One that has ended isn't played again before the variable names another.
	void follow_variable(double delta) {
		if (!may_follow(machine, player, started())) {
			return;
		}
		const StringName clip = SC_SETTING(action, animation_name);
		if (animation_on(player) == clip) {
			if (player->is_playing()) {
				keep_in_step(clip, speed(), delta);
			}
		} else if (player->has_animation(clip)) {
			start(clip, speed());
		} else {
			warn_missing(SCPlayAnimationAction::NO_CLIP_OF_VARIABLE, clip);
		}
	}
};

struct PlayAnimation final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		if (!begin(machine, action, index) && machine->still_here()) {
			machine->finish(index);
		}
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		Call call(machine, action, index);
		if (!call.player) {
			machine->finish(index);
			return;
		}
		const StringName started = call.started();
		const StringName when_moving = SC_SETTING(action, when_moving);
		if (!when_moving.is_empty()) {
			call.follow_movement(when_moving, delta);
			return;
		}
		const Dictionary from_variables = SC_SETTING(action, from_variables);
		if (!from_variables.has(SC_NAME("when_moving")) && from_variables.has(SC_NAME("animation_name")) &&
				!(bool)SC_SETTING(action, wait_for_end)) {
			call.follow_variable(delta);
			return;
		}
		if (!is_still_on(call.player, started)) {
			finish_with_animation(machine, index);
		} else if (playback_of(call.player) != SCPlayback::HELD && from_variables.has(SC_NAME("speed"))) {
			call.keep_in_step(started, call.speed(), delta);
		}
	}

private:
	/// Outside of the action's calls, where it has no memory.
	static void play_on(SCMachineBase *machine, Object *action) {
		constexpr int NO_INDEX = -1;
		Call call(machine, action, NO_INDEX);
		const StringName clip = SC_SETTING(action, animation_name);
		if (call.player && call.player->has_animation(clip)) {
			call.start(clip, call.speed());
		}
	}

	/// Answers whether there is an end to wait for.
	static bool begin(SCMachineBase *machine, Object *action, int index) {
		Call call(machine, action, index);
		if (!call.player) {
			const NodePath path = SC_SETTING(action, player_path);
			call.warn(SCPlayAnimationAction::NO_PLAYER, path.is_empty() ? nullptr : machine_node_at(machine, path));
			return false;
		}
		call.warn_of_tree();
		const StringName when_moving = SC_SETTING(action, when_moving);
		if (!when_moving.is_empty()) {
			call.follow_movement(when_moving, 0);
			return false;
		}
		const StringName clip = SC_SETTING(action, animation_name);
		if (!call.player->has_animation(clip)) {
			call.warn_missing(SCPlayAnimationAction::NO_CLIP, clip);
			return false;
		}
		const bool waits = SC_SETTING(action, wait_for_end);
		const bool loops =
				SC_SETTING(action, loops) || call.player->get_animation(clip)->get_loop_mode() != Animation::LOOP_NONE;
		return begin_on_figure(machine, index, call.player, clip, loops,
					   when_heard(machine, action, "play on after a blow", &play_on)) &&
				call.start(clip, call.speed()) && waits;
	}
};

} // namespace

SC_NATIVES(play_animation) {
	register_native_action<PlayAnimation>("play_animation");
	register_native_helper("loop_clip", &helper_of<&loop_clip>);
}
