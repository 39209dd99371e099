// Sounds and films of any length, made on the spot.
#pragma once

#include <godot_cpp/classes/audio_stream_wav.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/video_stream_theora.hpp>

namespace stage {

using namespace godot;

inline Ref<AudioStreamWAV> sound_of(double p_seconds) {
	constexpr int RATE = 1000;
	PackedByteArray samples;
	samples.resize((int64_t)(p_seconds * RATE));
	Ref<AudioStreamWAV> sound;
	sound.instantiate();
	sound->set_mix_rate(RATE);
	sound->set_data(samples);
	// Where it loops if it does, as in a file that was imported.
	sound->set_loop_end((int32_t)samples.size());
	return sound;
}

/// A length of 0 is one that the file doesn't tell.
inline Ref<VideoStreamTheora> film_of(double p_seconds, const String &p_path = "user://film.ogv") {
	constexpr int PICTURES_A_SECOND = 1000;
	// One page with the head of a film of so many pictures.
	PackedByteArray page = String("4f6767530002"
								  "0000000000000000"
								  "01000000000000000000000001"
								  "2a"
								  "807468656f7261030201")
								   .hex_decode();
	page.resize(28 + 42);
	page.encode_s64(6, (int64_t)(p_seconds * PICTURES_A_SECOND));
	page[28 + 24] = PICTURES_A_SECOND >> 8;
	page[28 + 25] = PICTURES_A_SECOND & 255;
	page[28 + 29] = 1;
	FileAccess::open(p_path, FileAccess::WRITE)->store_buffer(page);
	Ref<VideoStreamTheora> film;
	film.instantiate();
	film->set_file(p_path);
	return film;
}

} // namespace stage
