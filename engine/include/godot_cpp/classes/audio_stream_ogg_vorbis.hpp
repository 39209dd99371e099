// A sound in an Ogg file: most games' music.
#pragma once

#include <godot_cpp/classes/audio_stream.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

// Keeps a sound as a sequence of Ogg packets, with a loop switch and an offset to go back to.
// There is no length field beside them, so _get_length has to get it from elsewhere when asked.
class OggPacketSequence;

class AudioStreamOggVorbis : public AudioStream {
	GDCLASS(AudioStreamOggVorbis, AudioStream)

	ENGINE_RESOURCE(OggPacketSequence, packet_sequence)
	ENGINE_VALUE_AS(bool, loops, set_loop, has_loop, false)
	ENGINE_VALUE(double, loop_offset, 0.0)

	static Ref<AudioStreamOggVorbis> load_from_buffer(const PackedByteArray &p_stream_data);

	double _get_length() const override;

protected:
	static void _bind_methods();
	engine::SoundLoop loop() const override;
};

} // namespace godot
