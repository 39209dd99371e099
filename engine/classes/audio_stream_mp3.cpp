// A sound in an MP3 file. The file is a row of frames, each of which tells how long it is: nothing else is read.
#include <godot_cpp/classes/audio_stream_mp3.hpp>

#include "core/engine_class.hpp"
#include "core/resource_files.hpp"
#include "core/sound/playing.hpp"

#include <godot_cpp/core/error_macros.hpp>

ENGINE_CLASS(AudioStreamMP3)

namespace {

struct Frame {
	int64_t bytes = 0;
	double seconds = 0.0;
};

/// Nothing when no frame begins with these four bytes.
Frame frame_of(uint32_t p_head) {
	// Thousands of bits a second, for the first version of the format and for the later ones.
	constexpr int BIT_RATES[2][16] = {{0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320, 0},
			{0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160, 0}};
	constexpr int SAMPLE_RATES[4] = {44100, 48000, 32000, 0};
	const int version = p_head >> 19 & 3, layer = p_head >> 17 & 3;
	if (p_head >> 21 != 0x7FF || version == 1 || layer != 1) {
		return {};
	}
	const bool first_version = version == 3;
	const int bits = BIT_RATES[!first_version][p_head >> 12 & 15] * 1000;
	const int rate = SAMPLE_RATES[p_head >> 10 & 3] / (first_version ? 1 : version == 2 ? 2 : 4);
	if (!bits || !rate) {
		return {};
	}
	const int samples = first_version ? 1152 : 576;
	return {samples / 8 * bits / rate + (p_head >> 9 & 1), (double)samples / rate};
}

double length_of(const godot::PackedByteArray &p_file) {
	double seconds = 0.0;
	for (int64_t at = 0; at + 4 <= p_file.size();) {
		const uint32_t head = (uint32_t)p_file[at] << 24 | p_file[at + 1] << 16 | p_file[at + 2] << 8 | p_file[at + 3];
		const Frame frame = frame_of(head);
		seconds += frame.seconds;
		// What is no frame is skipped, such as the title of the song.
		at += frame.bytes ? frame.bytes : 1;
	}
	return seconds;
}

} // namespace

namespace godot {

void AudioStreamMP3::set_data(const PackedByteArray &p_data) {
	data = p_data;
	length = length_of(data);
}
engine::SoundLoop AudioStreamMP3::loop() const { return {loops, loop_offset, 0.0}; }

Ref<AudioStreamMP3> AudioStreamMP3::load_from_buffer(const PackedByteArray &p_stream_data) {
	Ref<AudioStreamMP3> sound;
	sound.instantiate();
	sound->set_data(p_stream_data);
	ERR_FAIL_COND_V_MSG(
			sound->length <= 0.0, nullptr, "Failed to decode mp3 file. Make sure it is a valid mp3 audio file.");
	return sound;
}

void AudioStreamMP3::_bind_methods() {
	BIND_VALUE(data);
	BIND_PROPERTY(loop, set_loop, has_loop);
	BIND_VALUE(loop_offset);
	ClassDB::bind_static_method(
			get_class_static(), D_METHOD("load_from_buffer", "stream_data"), &AudioStreamMP3::load_from_buffer);
	engine::add_sound_format<self_type>("mp3");
}

} // namespace godot
