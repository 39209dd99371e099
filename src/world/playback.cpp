// How animations and sounds go on; see the header.
//
// What is noted of a held animation is kept on its node, so that another action, state or machine can let it go on.
#include "world/playback.h"

#include "common/helper_of.h"
#include "common/names.h"
#include "common/twins.h"
#include "sc_native_actions.h"
#include "world/found_node.h"
#include "world/sound_players.h"
#include "world/sounds.h"
#include "world/sprite_sides.h"

#include <godot_cpp/classes/animated_sprite2d.hpp>
#include <godot_cpp/classes/animated_sprite3d.hpp>
#include <godot_cpp/classes/animation.hpp>
#include <godot_cpp/classes/animation_player.hpp>
#include <godot_cpp/classes/sprite2d.hpp>
#include <godot_cpp/classes/sprite3d.hpp>
#include <godot_cpp/classes/sprite_frames.hpp>

namespace {

template <typename F>
bool with_sprite(Node *node, F &&act) {
	return with_twin<AnimatedSprite2D, AnimatedSprite3D>(node, act);
}

const StringName &paused_speed() { return SC_NAME("tallowmere_paused_speed"); }
/// Where one is held: a clip's seconds, or a sprite's frame and the progress in it.
const StringName &held_moment() { return SC_NAME("tallowmere_held_moment"); }

Variant moment_of(const AnimationPlayer *clips) { return clips->get_current_animation_position(); }
template <typename Sprite>
Variant moment_of(const Sprite *sprite) {
	return Vector2((float)sprite->get_frame(), sprite->get_frame_progress());
}

/// Most games hold none, and needn't look for notes on each tick.
bool any_was_held = false;

template <typename Player>
SCPlayback playback_on(Player *player) {
	if (player->is_playing()) {
		// A script may have played on what was held. It can end where that was.
		if (any_was_held && player->has_meta(held_moment())) {
			player->remove_meta(held_moment());
		}
		return SCPlayback::PLAYING;
	}
	const bool is_held = player->has_meta(held_moment()) && player->get_meta(held_moment()) == moment_of(player);
	return is_held || !is_at_an_end(player) ? SCPlayback::HELD : SCPlayback::ENDED;
}

} // namespace

bool is_animated_sprite(const Node *node) {
	return Object::cast_to<AnimatedSprite2D>(node) || Object::cast_to<AnimatedSprite3D>(node);
}

bool is_sprite(const Node *node) {
	return Object::cast_to<Sprite2D>(node) || Object::cast_to<Sprite3D>(node) || is_animated_sprite(node);
}

Node *own_animated_sprite(Node *self) { return self_or_child<&is_animated_sprite>(self); }

Node *picked_animated_sprite(SCMachineBase *machine, const NodePath &path) {
	return path.is_empty() ? own_animated_sprite(machine_target(machine)) : machine_node_at(machine, path);
}

StringName animation_on(Node *player) {
	if (const AnimationPlayer *clips = Object::cast_to<AnimationPlayer>(player)) {
		return clips->get_assigned_animation();
	}
	StringName shown;
	with_sprite(player, [&](const auto *sprite) { shown = sprite->get_animation(); });
	return shown;
}

bool has_animation_on(Node *player, const StringName &name) {
	const StringName shown = animation_on(player);
	if (shown == name || Object::cast_to<AnimationPlayer>(player)) {
		return shown == name;
	}
	// A sprite with a script that shows the sides itself may call them as it likes.
	return is_shown_as(shown, name) ||
			(player->has_method(SC_NAME("play_facing")) && player->get(SC_NAME("base")) == Variant(name));
}

bool is_at_an_end(Node *player) {
	if (const AnimationPlayer *clips = Object::cast_to<AnimationPlayer>(player)) {
		const double place = clips->get_current_animation_position();
		return clips->has_section() ? place <= clips->get_section_start_time() || place >= clips->get_section_end_time()
									: place <= 0 || place >= clips->get_current_animation_length();
	}
	bool at_end = false;
	with_sprite(player, [&](const auto *sprite) {
		const int frame = sprite->get_frame();
		const float progress = sprite->get_frame_progress();
		const Ref<SpriteFrames> frames = sprite->get_sprite_frames();
		const StringName shown = sprite->get_animation();
		at_end = (frame <= 0 && progress <= 0) || frames.is_null() || !frames->has_animation(shown) ||
				(frame >= frames->get_frame_count(shown) - 1 && progress >= 1);
	});
	return at_end;
}

SCPlayback playback_of(Node *player) {
	if (AnimationPlayer *clips = Object::cast_to<AnimationPlayer>(player)) {
		// One that was stopped has no place any more.
		return clips->is_animation_active() ? playback_on(clips) : SCPlayback::ENDED;
	}
	SCPlayback now = SCPlayback::ENDED;
	with_sprite(player, [&](auto *sprite) { now = playback_on(sprite); });
	return now;
}

bool is_still_on(Node *player, const StringName &started) {
	return playback_of(player) != SCPlayback::ENDED && has_animation_on(player, started);
}

bool is_still_on(Node *player, const Ref<AudioStream> &started) {
	return is_sound_on(player) && is_sound_of(player, started);
}

/// Whether what plays now goes round and round.
static bool loops_on(Node *player) {
	const StringName shown = animation_on(player);
	if (const AnimationPlayer *clips = Object::cast_to<AnimationPlayer>(player)) {
		return clips->has_animation(shown) && clips->get_animation(shown)->get_loop_mode() != Animation::LOOP_NONE;
	}
	bool loops = false;
	with_sprite(player, [&](const auto *sprite) {
		const Ref<SpriteFrames> frames = sprite->get_sprite_frames();
		loops = frames.is_valid() && frames->has_animation(shown) && frames->get_animation_loop(shown);
	});
	return loops;
}

bool plays_what_ends(Node *player) { return playback_of(player) == SCPlayback::PLAYING && !loops_on(player); }

bool is_newly_missing(SCMachineBase *machine, int index, const StringName &animation) {
	Dictionary memory = machine->slot(index);
	if (memory.get(SC_NAME("missing"), Variant()) == Variant(animation)) {
		return false;
	}
	memory[SC_NAME("missing")] = animation;
	return true;
}

void finish_with_animation(SCMachineBase *machine, int index) {
	if (!machine->is_finished(index)) {
		machine->finisher(index).call_deferred();
	}
}

/// Does this with the AnimationPlayer or the animated sprite that it is.
template <typename F>
static void with_player(Node *node, F &&act) {
	if (AnimationPlayer *clips = Object::cast_to<AnimationPlayer>(node)) {
		act(clips);
	} else {
		with_sprite(node, act);
	}
}

void hold_animation(Node *player) {
	with_player(player, [](auto *held) {
		const bool was_playing = held->is_playing();
		if (was_playing) {
			// The player puts its speed scale on top again, which may be another one by then.
			const float scale = held->get_speed_scale();
			held->set_meta(paused_speed(), scale == 0 ? 1.0f : held->get_playing_speed() / scale);
		}
		held->pause();
		if (was_playing) {
			note_held(held);
		}
	});
}

void note_held(Node *player, bool held) {
	any_was_held |= held;
	with_player(player, [held](auto *noted) { noted->set_meta(held_moment(), held ? moment_of(noted) : Variant()); });
}

void release_animation(Node *player) {
	note_held(player, false);
	const auto speed_of = [](auto *held) {
		const float speed = held->get_meta(paused_speed(), 1.0);
		held->remove_meta(paused_speed());
		return speed == 0 ? 1.0f : speed;
	};
	if (AnimationPlayer *clips = Object::cast_to<AnimationPlayer>(player)) {
		const float speed = speed_of(clips);
		clips->play(clips->get_assigned_animation(), -1, speed, speed < 0);
	} else {
		with_sprite(player, [&](auto *sprite) { sprite->play(sprite->get_animation(), speed_of(sprite)); });
	}
}

// ---- For the add-on's scripts ----

static bool is_animation_held(Node *player) { return player && playback_of(player) == SCPlayback::HELD; }

SC_NATIVES(playback) {
	register_native_helper("hold_animation", &helper_of<&hold_animation>);
	register_native_helper("is_animation_held", &helper_of<&is_animation_held>);
}
