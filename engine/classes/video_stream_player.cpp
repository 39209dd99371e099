// Shows a film. It goes by real seconds, as its sound does.
#include <godot_cpp/classes/video_stream_player.hpp>

#include "core/engine_class.hpp"
#include "core/engine_state.hpp"
#include "core/frames.hpp"

#include <godot_cpp/classes/video_stream.hpp>
#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>
#include <cmath>

// Keeps the playing time of a film. play() sets the position to 0 and turns on internal
// processing, go_on() adds the seconds of a frame, and at the end it wraps the position or stops
// and emits finished. set_stream() has to come before play(), since opening the stream sets
// can_play and length.
ENGINE_CLASS(VideoStreamPlayer)

namespace godot {

void VideoStreamPlayer::_notification(int p_what) {
	if (p_what == NOTIFICATION_ENTER_TREE) {
		if (autoplay && !engine::state().editor_hint) {
			play();
		}
	} else if (p_what == NOTIFICATION_INTERNAL_PROCESS && !paused && began != engine::clock_usec()) {
		// A frame whose clock reading equals that of play() is skipped, so time from before the
		// start is not added.
		go_on(engine::state().process_step);
	}
}

void VideoStreamPlayer::go_on(double p_seconds) {
	static const StringName finished("finished");
	// A hair less than the end counts as the end, so that rounding costs no frame.
	constexpr double HAIR = 1e-6;
	position += p_seconds;
	if (length <= 0.0 || position + HAIR < length) {
		return;
	}
	if (loops) {
		// With a length of 10 and a position of 10.25, the next round begins at 0.25.
		position = std::fmod(position, length);
		return;
	}
	// Stopping comes before the signal, so a listener may call play() again without being stopped.
	stop();
	emit_signal(finished);
}

void VideoStreamPlayer::set_stream(const Ref<VideoStream> &p_stream) {
	stop();
	stream = p_stream;
	length = 0.0;
	can_play = p_stream.is_valid() && p_stream->open(length);
}
Ref<VideoStream> VideoStreamPlayer::get_stream() const { return stream; }

void VideoStreamPlayer::play() {
	ERR_FAIL_COND(!is_inside_tree());
	if (!can_play) {
		return;
	}
	playing = true;
	position = 0.0;
	began = engine::clock_usec();
	set_process_internal(true);
}
void VideoStreamPlayer::stop() {
	playing = false;
	position = 0.0;
	set_process_internal(false);
}
void VideoStreamPlayer::set_stream_position(double p_position) {
	if (can_play) {
		position = std::max(p_position, 0.0);
	}
}

void VideoStreamPlayer::_bind_methods() {
	BIND_METHOD(play);
	BIND_METHOD(stop);
	BIND_METHOD(is_playing);
	BIND_METHOD(get_stream_length);
	BIND_PROPERTY(autoplay, set_autoplay, has_autoplay);
	BIND_FLAG(paused);
	BIND_PROPERTY(loop, set_loop, has_loop);
	BIND_VALUE(stream);
	BIND_VALUE(stream_position, PROPERTY_HINT_RANGE, "0,1280000,0.1", PROPERTY_USAGE_NONE);
	BIND_VALUE(volume_db, PROPERTY_HINT_RANGE, "-80,24,0.01,suffix:dB");
	BIND_VALUE(bus);
	ADD_SIGNAL(MethodInfo("finished"));
}

} // namespace godot
