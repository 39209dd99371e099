// How Animation Event works while a machine runs.
//
// At every tick it looks how far the clip has gone since the last one, and sends its event when the moment lies on that
// way. The way leads up or down, and round or back at the clip's ends. A clip that is found where it can't have come by
// itself was begun anew or jumped back, and what it skipped wasn't reached. One that is held has gone no way.
//
// Nobody says whether a clip that no longer plays has ended or was stopped. It has ended if it could get there.
#include "common/known_node.h"
#include "common/own_memory.h"
#include "common/twins.h"
#include "kinds/action_shapes.h"
#include "kinds/animation/animation_event.h"
#include "world/animation_trees.h"
#include "world/playback.h"
#include "world/sprite_sides.h"

#include <godot_cpp/classes/animated_sprite2d.hpp>
#include <godot_cpp/classes/animated_sprite3d.hpp>
#include <godot_cpp/classes/animation.hpp>
#include <godot_cpp/classes/animation_player.hpp>

#include <algorithm>
#include <cmath>

namespace {

constexpr double HAIR = 0.001;

// ---- Whom to watch ----

struct Found {
	AnimationPlayer *player = nullptr;
	AnimatedSprite2D *flat = nullptr;
	AnimatedSprite3D *deep = nullptr;

	/// True at the first player; the sprites only count when there is none.
	bool look_at(Node *node) {
		player = Object::cast_to<AnimationPlayer>(node);
		flat = flat ? flat : Object::cast_to<AnimatedSprite2D>(node);
		deep = deep ? deep : Object::cast_to<AnimatedSprite3D>(node);
		return player;
	}
	bool look_below(const Node *node) {
		const int count = node->get_child_count(true);
		for (int i = 0; i < count; i++) {
			Node *child = node->get_child(i, true);
			if (look_at(child) || look_below(child)) {
				return true;
			}
		}
		return false;
	}
	Node *best() const { return player ? player : flat ? (Node *)flat : deep; }
};

Node *best_below(Node *node) {
	Found found;
	found.look_below(node);
	return found.best();
}

/// The node itself, else the first one below it: a player before a flat sprite before one in 3D.
Node *watched_at(Node *node) {
	Found itself;
	itself.look_at(node);
	return itself.best() ? itself.best() : found_once<&best_below>(node);
}

// ---- The way of an animation ----

/// An animation when it was seen last, which the action remembers.
struct Seen {
	StringName name;
	/// Seconds of a clip, or a sprite's frame. Below 0 for one that wasn't seen yet.
	double at = -1;
	/// Clip seconds in a second, below 0 backwards. 0 for a clip that doesn't play.
	double speed = 0;

	static void each(auto &&field) {
		field(SC_NAME("name"), &Seen::name);
		field(SC_NAME("last"), &Seen::at);
		field(SC_NAME("speed"), &Seen::speed);
	}
};

/// Whether the way from one place to another leads over the moment. It began after its first place.
bool leads_over(double moment, double from, double to) {
	return from < to ? moment > from && moment <= to : moment < from && moment >= to;
}

/// Whether a clip that plays no more came by the moment on the last bit to its end.
bool passed_at_last(const AnimationPlayer *player, const Seen &before, double moment, double seconds) {
	if (!player->has_animation(before.name)) {
		return false;
	}
	const double end = before.speed < 0 ? 0 : player->get_animation(before.name)->get_length();
	const bool has_ended = std::abs(end - before.at) <= std::abs(before.speed) * seconds + HAIR;
	return has_ended && leads_over(moment, before.at, end);
}

/// Whether a clip that nobody has seen playing ran through between two looks: a short one, or in a stutter.
bool ran_past(const AnimationPlayer *player, const StringName &name, double speed, double moment, double seconds) {
	if (!player->has_animation(name)) {
		return false;
	}
	// Its first moment counts, too.
	const double start = speed < 0 ? player->get_animation(name)->get_length() + HAIR : -HAIR;
	return passed_at_last(player, {name, start, speed}, moment, seconds);
}

/// Whether a clip that has begun, or is seen for the first time, has only just reached the moment.
bool has_just_reached(const Seen &now, double moment, double delta) {
	const double since = now.speed < 0 ? moment - now.at : now.at - moment;
	return since >= 0 && since <= std::abs(now.speed) * delta + HAIR;
}

/// Whether a clip came by the moment between two looks at it. seconds: the longest that it can have moved since the first.
bool passed(const Seen &before, const Seen &now, double length, double moment, double delta, double seconds) {
	const bool rose = before.speed >= 0, rises = now.speed >= 0;
	const double end = rose ? length : 0, start = length - end;
	const double furthest = std::max(std::abs(before.speed), std::abs(now.speed)) * seconds + HAIR;
	const double to_the_end = std::abs(end - before.at);
	if (rose != rises && to_the_end + std::abs(end - now.at) <= furthest) {
		// It turned back at the end.
		return leads_over(moment, before.at, end) || leads_over(moment, end, now.at);
	}
	if (rises ? now.at >= before.at : now.at <= before.at) {
		return leads_over(moment, before.at, now.at);
	}
	if (rose == rises && to_the_end + std::abs(now.at - start) <= furthest) {
		// It went round.
		return leads_over(moment, before.at, end) || moment == start || leads_over(moment, start, now.at);
	}
	return has_just_reached(now, moment, delta);
}

// ---- Animation Event ----

struct AnimationEvent final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *node = watched_at(node_for_path(machine, SC_SETTING(action, player_path)));
		machine->memory<Seen>(index) = shown_already(action, node);
		if (((StringName)SC_SETTING(action, event_name)).is_empty()) {
			warn(machine, action, index, SCAnimationEventAction::NO_EVENT);
		} else if (const auto *player = Object::cast_to<AnimationPlayer>(node);
				   player && animation_on(node).is_empty() && tree_that_drives(player)) {
			warn(machine, action, index, SCAnimationEventAction::A_TREE_PLAYS_IT, node);
		}
		machine->finish(index);
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		const NodePath path = SC_SETTING(action, player_path);
		Node *node = watched_at(node_for_path(machine, path));
		if (!node) {
			warn(machine, action, index, SCAnimationEventAction::NO_PLAYER,
					path.is_empty() ? nullptr : machine_node_at(machine, path));
			return;
		}
		bool reached = false;
		if (AnimationPlayer *player = Object::cast_to<AnimationPlayer>(node)) {
			reached = watch_clip(machine, action, index, player, delta);
		} else {
			with_twin<AnimatedSprite2D, AnimatedSprite3D>(
					node, [&](auto *sprite) { reached = watch_sprite(machine, action, index, sprite); });
		}
		if (reached) {
			machine->send_event(SC_SETTING(action, event_name));
		}
	}

private:
	static void warn(SCMachineBase *machine, Object *action, int index, int which, Node *node = nullptr) {
		warn_action_once(machine, action, index, SC_NAME("_warn_moment"), which, node);
	}
	static bool is_watched(const Object *action, Node *node) {
		const StringName wanted = SC_SETTING(action, animation_name);
		return wanted.is_empty() || has_animation_on(node, wanted);
	}
	/// A sprite that turns on its way goes on with the same animation.
	static StringName name_on(Node *node) {
		const StringName shown = animation_on(node);
		return Object::cast_to<AnimationPlayer>(node) ? shown : without_side(shown);
	}

	/// What shows on entering was reached before, or a footstep that leads to another state and back would be heard again
	/// and again. An animation that has only just begun still has its first moment before it.
	static Seen shown_already(const Object *action, Node *node) {
		Seen seen = {node ? name_on(node) : StringName()};
		if (!node || playback_of(node) == SCPlayback::ENDED || !is_watched(action, node)) {
			return seen;
		}
		const bool has_only_begun = is_at_an_end(node);
		if (const AnimationPlayer *player = Object::cast_to<AnimationPlayer>(node)) {
			seen.speed = player->get_playing_speed();
			seen.at = has_only_begun ? -1 : player->get_current_animation_position();
		}
		with_twin<AnimatedSprite2D, AnimatedSprite3D>(
				node, [&](const auto *sprite) { seen.at = has_only_begun ? -1 : sprite->get_frame(); });
		return seen;
	}

	static bool watch_clip(SCMachineBase *machine, Object *action, int index, AnimationPlayer *player, double delta) {
		const double moment = SC_SETTING(action, at);
		// The player may move in other frames than the machine.
		const double seconds = delta + machine->get_process_delta_time() + machine->get_physics_process_delta_time();
		const SCPlayback playback = playback_of(player);
		Seen &memory = machine->memory<Seen>(index);
		Seen before = memory, now = {animation_on(player)};
		const bool is_over = playback == SCPlayback::ENDED, is_another = now.name != before.name;
		const bool counts = is_watched(action, player);
		bool reached = false;
		if (is_over && counts && (is_another || (before.at < 0 && before.speed != 0))) {
			const double speed = is_another ? player->get_speed_scale() : before.speed;
			reached = ran_past(player, now.name, speed, moment, seconds);
		}
		if (before.at >= 0 && (is_over || is_another)) {
			reached |= passed_at_last(player, before, moment, seconds);
			before = Seen();
		}
		const bool is_held = playback == SCPlayback::HELD;
		if (!is_over && counts && !(is_held && before.at < 0)) {
			if ((int)SC_SETTING(action, measured_in) == SCAnimationEventAction::FRAMES) {
				warn(machine, action, index, SCAnimationEventAction::COUNTS_IN_SECONDS, player);
			}
			const double length = player->get_current_animation_length();
			now.at = player->get_current_animation_position();
			now.speed = is_held ? before.speed : player->get_playing_speed();
			if (now.at == 0 && now.speed < 0 &&
					player->get_animation(now.name)->get_loop_mode() == Animation::LOOP_LINEAR) {
				// Backwards, a clip that goes round stands at 0 for a frame as it begins, and goes on from its end.
				now.at = length;
			}
			reached |= before.at < 0 ? has_just_reached(now, moment, delta)
									 : passed(before, now, length, moment, delta, seconds);
		}
		memory = now;
		return reached;
	}

	/// A frame counts when it is shown at a tick.
	template <typename Sprite>
	static bool watch_sprite(SCMachineBase *machine, Object *action, int index, Sprite *sprite) {
		Seen &memory = machine->memory<Seen>(index);
		const SCPlayback playback = playback_of(sprite);
		Seen before = memory, now = {name_on(sprite)};
		if (now.name != before.name) {
			before = Seen();
		}
		const int frame = sprite->get_frame();
		// One that was stopped is back on its first frame, one that ended still shows its last.
		const bool is_over = playback == SCPlayback::ENDED && (frame == 0 || before.at < 0);
		if (is_over || !is_watched(action, sprite) || (playback == SCPlayback::HELD && before.at < 0)) {
			memory = now;
			return false;
		}
		if ((int)SC_SETTING(action, measured_in) == SCAnimationEventAction::SECONDS) {
			warn(machine, action, index, SCAnimationEventAction::COUNTS_IN_FRAMES, sprite);
		}
		now.at = playback == SCPlayback::ENDED ? -1 : frame;
		memory = now;
		return nearest_whole(SC_SETTING(action, at)) == frame && (int)before.at != frame;
	}
};

} // namespace

SC_NATIVES(animation_event) { register_native_action<AnimationEvent>("animation_moment"); }
