// Turns the pages of a sprite's animation. A signal may change the animation or free the sprite, so each comes after all
// that there is to do.
#include "core/animation/flipbook.hpp"

#include "core/engine_state.hpp"
#include "core/frames.hpp"
#include "core/tree_data.hpp"

#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>
#include <cmath>

namespace engine {

void Flipbook::notification(int p_what) {
	if (p_what == Node::NOTIFICATION_READY) {
		if (!state().editor_hint && frames.is_valid() && frames->has_animation(first_animation)) {
			play(first_animation, 1.0f, false);
		}
	} else if (p_what == Node::NOTIFICATION_INTERNAL_PROCESS && began != clock_usec()) {
		go_on(sprite->get_process_delta_time());
	}
}

int Flipbook::last_frame() const {
	return frames.is_valid() && frames->has_animation(animation) ? std::max(frames->get_frame_count(animation) - 1, 0)
																 : 0;
}

static const StringName &animation_changed() {
	static const StringName name("animation_changed");
	return name;
}

// Time.

void Flipbook::go_on(double p_seconds) {
	double left = p_seconds;
	// At most once round, so that a huge speed comes to an end.
	for (int turns = last_frame() + 1; turns >= 0 && left > 0.0; turns--) {
		if (frames.is_null() || !frames->has_animation(animation)) {
			return;
		}
		const double rate = frames->get_animation_speed(animation) * speed_scale * speed /
				frames->get_frame_duration(animation, frame);
		if (rate == 0.0) {
			return;
		}
		// A hair less than a whole picture counts as one, so that rounding costs no frame.
		constexpr double HAIR = 1e-5;
		const bool backwards = rate < 0.0;
		const double page = backwards ? progress : 1.0 - progress;
		if (page - left * std::abs(rate) > HAIR) {
			progress += (float)(left * rate);
			return;
		}
		left -= page / std::abs(rate);
		// A handler that held it or began anew has the last word.
		if (!turn(backwards) || !playing || began == clock_usec()) {
			return;
		}
	}
}

/// On to the next picture. False when that was the last one, or the sprite is gone.
bool Flipbook::turn(bool p_backwards) {
	static const StringName looped("animation_looped");
	static const StringName finished("animation_finished");
	const int last = last_frame();
	const bool at_end = p_backwards ? frame <= 0 : frame >= last;
	if (at_end && !frames->get_animation_loop(animation)) {
		progress = p_backwards ? 0.0f : 1.0f;
		pause();
		tell(finished);
		return false;
	}
	const int before = frame;
	frame = at_end ? (p_backwards ? last : 0) : frame + (p_backwards ? -1 : 1);
	progress = p_backwards ? 1.0f : 0.0f;
	return (!at_end || tell(looped)) && tell_frame(before);
}

/// False when the sprite is gone.
bool Flipbook::tell(const StringName &p_signal) {
	const Watched self(sprite);
	sprite->emit_signal(p_signal);
	return self.still_here();
}
bool Flipbook::tell_frame(int p_before) {
	static const StringName frame_changed("frame_changed");
	return frame == p_before || tell(frame_changed);
}

// What is told.

void Flipbook::open(int p_frame, float p_progress) {
	frame = std::max(p_frame, 0);
	if (frames.is_valid() && frames->has_animation(animation)) {
		frame = std::min(frame, last_frame());
	}
	progress = p_progress;
	began = clock_usec();
}
void Flipbook::open_start(bool p_backwards) { open(p_backwards ? last_frame() : 0, p_backwards ? 1.0f : 0.0f); }
void Flipbook::show(int p_frame, float p_progress) {
	const int before = frame;
	open(p_frame, p_progress);
	tell_frame(before);
}

void Flipbook::set_frames(const Ref<SpriteFrames> &p_frames) {
	static const StringName sprite_frames_changed("sprite_frames_changed");
	if (frames == p_frames) {
		return;
	}
	const int before = frame;
	pause();
	frames = p_frames;
	const PackedStringArray names = frames.is_valid() ? frames->get_animation_names() : PackedStringArray();
	if (!names.is_empty() && !frames->has_animation(animation)) {
		animation = names[0];
	}
	open_start(false);
	if (tell_frame(before)) {
		tell(sprite_frames_changed);
	}
}

void Flipbook::play(const StringName &p_name, float p_speed, bool p_from_end) {
	const StringName name = p_name.is_empty() ? animation : p_name;
	ERR_FAIL_COND_MSG(frames.is_null() || !frames->has_animation(name),
			"There is no animation with name '" + String(name) + "'.");
	if (frames->get_frame_count(name) == 0) {
		return;
	}
	if (!playing) {
		began = clock_usec();
	}
	playing = true;
	speed = p_speed;
	sprite->set_process_internal(true);

	// The same animation goes on from where it is, unless that is its end.
	const int before = frame;
	const bool is_another = name != animation;
	const bool backwards = std::signbit(speed_scale * speed);
	animation = name;
	if (is_another) {
		open_start(p_from_end);
	} else if (p_from_end && backwards && frame == 0 && progress <= 0.0f) {
		open_start(true);
	} else if (!p_from_end && !backwards && frame == last_frame() && progress >= 1.0f) {
		open_start(false);
	}
	if (tell_frame(before) && is_another) {
		tell(animation_changed());
	}
}
void Flipbook::pause() {
	playing = false;
	sprite->set_process_internal(false);
}
void Flipbook::stop() {
	pause();
	speed = 1.0f;
	show(0, 0.0f);
}

void Flipbook::set_animation(const StringName &p_name) {
	if (animation == p_name) {
		return;
	}
	const bool known = frames.is_valid() && frames->has_animation(p_name);
	const int before = frame;
	animation = known ? p_name : StringName();
	if (!known || frames->get_frame_count(animation) == 0) {
		pause();
	}
	open_start(std::signbit(get_speed()));
	ERR_FAIL_COND_MSG(!known, "There is no animation with name '" + String(p_name) + "'.");
	if (tell_frame(before)) {
		tell(animation_changed());
	}
}

} // namespace engine
