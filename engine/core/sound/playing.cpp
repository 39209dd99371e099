// Counts what sound players play.
#include "core/sound/playing.hpp"

#include "core/engine_state.hpp"
#include "core/frames.hpp"
#include "core/testing.hpp"

#include <godot_cpp/core/error_macros.hpp>

#include <cmath>

namespace engine {

std::map<uint64_t, int> &deaf_players() {
	static auto *const players = new std::map<uint64_t, int>;
	return *players;
}

void Playing::notification(int p_what) {
	switch (p_what) {
		case Node::NOTIFICATION_ENTER_TREE:
			if (begins_by_itself && !state().editor_hint) {
				play(0.0);
			}
			break;
		case Node::NOTIFICATION_INTERNAL_PROCESS:
			if (!held && began != clock_usec()) {
				go_on(state().process_step);
			}
			return;
		case Node::NOTIFICATION_EXIT_TREE:
		case Node::NOTIFICATION_PAUSED:
		case Node::NOTIFICATION_UNPAUSED: break;
		default: return;
	}
	// The same hold that a game gives: it ends, too, when the player can process again.
	if (on) {
		held = p_what == Node::NOTIFICATION_EXIT_TREE || !player->can_process();
	}
}

void Playing::go_on(double p_seconds) {
	static const StringName finished("finished");
	// A hair less than the end counts as the end, so that 90 frames of a sixtieth are a second and a half.
	constexpr double HAIR = 1e-6;
	position += p_seconds * pitch;
	const double length = stream->get_length();
	const SoundLoop loop = stream->loop();
	const double end = loop.on && loop.to > 0.0 ? loop.to : length;
	if (position + HAIR < end) {
		return;
	}
	if (loop.on) {
		const double round = end - loop.from;
		position = round > 0.0 ? loop.from + std::fmod(std::max(position - end, 0.0), round) : loop.from;
		return;
	}
	stop();
	player->emit_signal(finished);
}

void Playing::set_stream(const Ref<AudioStream> &p_stream) {
	stop();
	stream = p_stream;
}

void Playing::play(double p_from) {
	if (stream.is_null()) {
		return;
	}
	ERR_FAIL_COND_MSG(!player->is_inside_tree(), "Playback can only happen when a node is inside the scene tree");
	on = true;
	held = false;
	position = std::max(p_from, 0.0);
	began = clock_usec();
	player->set_process_internal(true);
}

void Playing::stop() {
	on = false;
	held = false;
	position = 0.0;
	player->set_process_internal(false);
}

void Playing::hold(bool p_held) {
	const auto deaf = deaf_players().find(player->get_instance_id());
	if (deaf != deaf_players().end() && deaf->second > 0) {
		deaf->second--;
		return;
	}
	held = p_held;
}

} // namespace engine
