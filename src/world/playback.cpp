// How animations go on; see the header.
//
// The speed of a held one is kept on its node, so that another action, state or machine can let it go on.
#include "world/playback.h"

#include "common/twins.h"
#include "world/found_node.h"

#include <godot_cpp/classes/animated_sprite2d.hpp>
#include <godot_cpp/classes/animated_sprite3d.hpp>
#include <godot_cpp/classes/animation_player.hpp>
#include <godot_cpp/classes/sprite_frames.hpp>

namespace {

template <typename F>
bool with_sprite(Node *node, F &&act) {
	return with_twin<AnimatedSprite2D, AnimatedSprite3D>(node, act);
}

const StringName &paused_speed() { return SC_NAME("tallowmere_paused_speed"); }

} // namespace

bool is_animated_sprite(const Node *node) {
	return Object::cast_to<AnimatedSprite2D>(node) || Object::cast_to<AnimatedSprite3D>(node);
}

Node *own_animated_sprite(Node *self) { return self_or_child(self, &is_animated_sprite); }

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

bool is_at_an_end(Node *player) {
	if (const AnimationPlayer *clips = Object::cast_to<AnimationPlayer>(player)) {
		const double place = clips->get_current_animation_position();
		return place <= 0 || place >= clips->get_current_animation_length();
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
	if (const AnimationPlayer *clips = Object::cast_to<AnimationPlayer>(player)) {
		return clips->is_playing()			   ? SCPlayback::PLAYING
				: clips->is_animation_active() ? SCPlayback::HELD
											   : SCPlayback::ENDED;
	}
	SCPlayback now = SCPlayback::GONE;
	with_sprite(player, [&](const auto *sprite) {
		now = sprite->is_playing() ? SCPlayback::PLAYING : is_at_an_end(player) ? SCPlayback::ENDED : SCPlayback::HELD;
	});
	return now;
}

SCPlayback playback_of(Node *player, const StringName &started) {
	const SCPlayback now = playback_of(player);
	return now != SCPlayback::GONE && animation_on(player) != started ? SCPlayback::REPLACED : now;
}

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

void hold_animation(Node *player) {
	const auto hold = [](auto *held) {
		if (held->is_playing()) {
			held->set_meta(paused_speed(), held->get_playing_speed());
		}
		held->pause();
	};
	if (AnimationPlayer *clips = Object::cast_to<AnimationPlayer>(player)) {
		hold(clips);
	} else {
		with_sprite(player, hold);
	}
}

void release_animation(Node *player) {
	const auto speed_of = [](auto *held) {
		const float speed = held->get_meta(paused_speed(), 1.0), scale = held->get_speed_scale();
		held->remove_meta(paused_speed());
		// The kept speed has the speed scale in it, which the player puts on top again.
		return speed == 0 || scale == 0 ? 1.0f : speed / scale;
	};
	if (AnimationPlayer *clips = Object::cast_to<AnimationPlayer>(player)) {
		clips->play(clips->get_assigned_animation(), -1, speed_of(clips));
	} else {
		with_sprite(player, [&](auto *sprite) { sprite->play(sprite->get_animation(), speed_of(sprite)); });
	}
}
