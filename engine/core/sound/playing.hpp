// What a sound player plays and how far it has got. The three players differ only in where they are heard.
//
// Sounds go by real seconds: slow motion doesn't stretch them, only their pitch does. A player counts in its node's own
// share of an idle frame, so a sound stands still while the node can't process, and a silent player costs nothing.
#pragma once

#include <godot_cpp/classes/audio_stream.hpp>
#include <godot_cpp/classes/node.hpp>

namespace engine {

using namespace godot;

/// How a stream goes on at its end.
struct SoundLoop {
	bool on = false;
	/// Seconds. Where it begins again, and where it leaves off: 0 for the stream's end.
	double from = 0.0;
	double to = 0.0;
};

class Playing {
public:
	float pitch = 1.0f;
	/// Begins as soon as the player is in the tree.
	bool begins_by_itself = false;

	explicit Playing(Node *p_player) : player(p_player) {}
	/// Follows the player into the tree and out of it, on and off, and from frame to frame.
	void notification(int p_what);

	/// Another stream ends what is playing.
	void set_stream(const Ref<AudioStream> &p_stream);
	const Ref<AudioStream> &get_stream() const { return stream; }
	void play(double p_from);
	void stop();
	/// Also while it is held.
	bool is_on() const { return on; }
	double get_position() const { return position; }
	void hold(bool p_held);
	bool is_held() const { return held; }

private:
	Node *const player;
	Ref<AudioStream> stream;
	double position = 0.0;
	bool on = false;
	bool held = false;
	/// The clock when it began. The frame that runs just then tells of seconds that were over before.
	uint64_t began = 0;

	void go_on(double p_seconds);
};

} // namespace engine
