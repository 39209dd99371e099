// A sound as plain samples.
#pragma once

#include <godot_cpp/classes/audio_stream.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

// Describes raw sample data by its format, channels and rate, and tells the base class its length
// and loop. The bytes mean nothing without those values, so they have to be set to match the data.
class AudioStreamWAV : public AudioStream {
	GDCLASS(AudioStreamWAV, AudioStream)

public:
	enum Format {
		FORMAT_8_BITS = 0,
		FORMAT_16_BITS = 1,
		FORMAT_IMA_ADPCM = 2,
		FORMAT_QOA = 3,
	};
	enum LoopMode {
		LOOP_DISABLED = 0,
		LOOP_FORWARD = 1,
		LOOP_PINGPONG = 2,
		LOOP_BACKWARD = 3,
	};

	ENGINE_VALUE(PackedByteArray, data)
	ENGINE_VALUE(Format, format, FORMAT_8_BITS)
	ENGINE_VALUE(LoopMode, loop_mode, LOOP_DISABLED)
	/// In samples, as the end.
	ENGINE_VALUE(int32_t, loop_begin, 0)
	ENGINE_VALUE(int32_t, loop_end, 0)
	ENGINE_VALUE(int32_t, mix_rate, 44100)
	ENGINE_VALUE_AS(bool, stereo, set_stereo, is_stereo, false)

	static Ref<AudioStreamWAV> load_from_buffer(
			const PackedByteArray &p_stream_data, const Dictionary &p_options = Dictionary());

	// In seconds, which depend on more than the byte count: 88200 bytes of 16-bit mono at 44100 Hz
	// last 88200 / 2 / 44100 = 1 second, in stereo half of that.
	double _get_length() const override;

protected:
	static void _bind_methods();
	// The loop points are in samples: 22050 at a mix rate of 44100 is half a second in.
	engine::SoundLoop loop() const override;
};

} // namespace godot

VARIANT_ENUM_CAST(AudioStreamWAV::Format);
VARIANT_ENUM_CAST(AudioStreamWAV::LoopMode);
