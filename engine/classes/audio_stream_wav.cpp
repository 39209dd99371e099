// A sound as plain samples. The samples are never heard, but they tell how long it lasts.
#include <godot_cpp/classes/audio_stream_wav.hpp>

#include "core/engine_class.hpp"
#include "core/resource_files.hpp"
#include "core/sound/playing.hpp"

#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>

// Reads WAV files into samples and works out times from them. load_from_buffer walks the chunks
// and fills the fields, _get_length turns the number of bytes into seconds, and loop does the same
// for the loop points. Without a positive mix_rate the times are zero, which avoids a division by
// zero.
ENGINE_CLASS(AudioStreamWAV)

namespace godot {

double AudioStreamWAV::_get_length() const {
	int64_t samples = data.size();
	switch (format) {
		case FORMAT_8_BITS: break;
		case FORMAT_16_BITS: samples /= 2; break;
		// A sample takes four bits here, so a byte holds two.
		case FORMAT_IMA_ADPCM: samples *= 2; break;
		case FORMAT_QOA: {
			// The head tells it: "qoaf" and a count with its highest byte first.
			int64_t count = 0;
			for (int64_t i = 4; i < 8 && data.size() >= 8; i++) {
				// The bytes 0, 0, 172, 68 give 172 * 256 + 68 = 44100.
				count = count * 256 + data[i];
			}
			// The QOA head counts samples for each channel, so stereo isn't divided out here.
			return mix_rate > 0 ? (double)count / mix_rate : 0.0;
		}
	}
	// With 16 bits, stereo and a rate of 44100, 176400 bytes are 88200 samples, 44100 for each
	// ear, and so one second.
	return mix_rate > 0 ? (double)(samples / (stereo ? 2 : 1)) / mix_rate : 0.0;
}

engine::SoundLoop AudioStreamWAV::loop() const {
	const double sample = mix_rate > 0 ? 1.0 / mix_rate : 0.0;
	return {loop_mode != LOOP_DISABLED, loop_begin * sample, loop_end * sample};
}

/// A file is a row of chunks: four letters, a size, and that many bytes.
Ref<AudioStreamWAV> AudioStreamWAV::load_from_buffer(const PackedByteArray &p_stream_data, const Dictionary &) {
	const PackedByteArray &file = p_stream_data;
	const auto letters = [&file](int64_t p_at) { return file.slice(p_at, p_at + 4).get_string_from_ascii(); };
	ERR_FAIL_COND_V_MSG(file.size() < 12 || letters(0) != "RIFF" || letters(8) != "WAVE", nullptr,
			"Not a WAV file. File should start with 'RIFF', and hold 'WAVE'.");
	Ref<AudioStreamWAV> sound;
	sound.instantiate();
	for (int64_t at = 12; at + 8 <= file.size();) {
		const String kind = letters(at);
		// A chunk that claims more than the file has left is cut to what is there.
		const int64_t size = std::min(file.decode_u32(at + 4), file.size() - at - 8);
		at += 8;
		if (kind == "fmt " && size >= 16) {
			const int64_t bits = file.decode_u16(at + 14);
			ERR_FAIL_COND_V_MSG(bits != 8 && bits != 16, nullptr, "Only WAV files with 8 or 16 bits can be read.");
			sound->stereo = file.decode_u16(at + 2) == 2;
			sound->mix_rate = (int32_t)file.decode_u32(at + 4);
			sound->format = bits == 8 ? FORMAT_8_BITS : FORMAT_16_BITS;
		} else if (kind == "data") {
			sound->data = file.slice(at, at + size);
		}
		// Chunks begin at even places: one of 5 bytes is followed by a byte of padding.
		at += size + size % 2;
	}
	return sound;
}

void AudioStreamWAV::_bind_methods() {
	BIND_VALUE(data);
	BIND_VALUE(format, PROPERTY_HINT_ENUM, "8-Bit,16-Bit,IMA ADPCM,Quite OK Audio");
	BIND_VALUE(loop_mode, PROPERTY_HINT_ENUM, "Disabled,Forward,Ping-Pong,Backward");
	BIND_VALUE(loop_begin);
	BIND_VALUE(loop_end);
	BIND_VALUE(mix_rate);
	BIND_PROPERTY(stereo, set_stereo, is_stereo);
	ClassDB::bind_static_method(get_class_static(), D_METHOD("load_from_buffer", "stream_data", "options"),
			&AudioStreamWAV::load_from_buffer, DEFVAL(Dictionary()));
	engine::add_sound_format<self_type>("wav");
	BIND_ENUM_CONSTANT(FORMAT_8_BITS);
	BIND_ENUM_CONSTANT(FORMAT_16_BITS);
	BIND_ENUM_CONSTANT(FORMAT_IMA_ADPCM);
	BIND_ENUM_CONSTANT(FORMAT_QOA);
	BIND_ENUM_CONSTANT(LOOP_DISABLED);
	BIND_ENUM_CONSTANT(LOOP_FORWARD);
	BIND_ENUM_CONSTANT(LOOP_PINGPONG);
	BIND_ENUM_CONSTANT(LOOP_BACKWARD);
}

} // namespace godot
