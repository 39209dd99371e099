// A sound in an Ogg file. Of the file only what tells its length is kept.
#include <godot_cpp/classes/audio_stream_ogg_vorbis.hpp>

#include "core/engine_class.hpp"
#include "core/resource_files.hpp"
#include "core/sound/ogg.hpp"
#include "core/sound/playing.hpp"

#include <godot_cpp/classes/ogg_packet_sequence.hpp>
#include <godot_cpp/core/error_macros.hpp>

// Turns the bytes of an Ogg file into a sound that knows how long it lasts. load_from_buffer takes
// the first Vorbis stream it finds and hands its sampling rate and granule positions to a packet
// sequence, which _get_length asks for the time.
ENGINE_CLASS(AudioStreamOggVorbis)

namespace godot {

ENGINE_RESOURCE_ACCESS(AudioStreamOggVorbis, OggPacketSequence, packet_sequence)

double AudioStreamOggVorbis::_get_length() const {
	return packet_sequence.is_valid() ? get_packet_sequence()->get_length() : 0.0;
}
engine::SoundLoop AudioStreamOggVorbis::loop() const { return {loops, loop_offset, 0.0}; }

Ref<AudioStreamOggVorbis> AudioStreamOggVorbis::load_from_buffer(const PackedByteArray &p_stream_data) {
	// The Vorbis head has a type byte, the letters "vorbis", a version of four bytes and a channel
	// count before the rate: 1 + 6 + 4 + 1 = 12.
	constexpr int64_t RATE_AT = 12;
	for (const engine::OggStream &stream : engine::read_ogg(p_stream_data)) {
		// The size is tested first, so that the slice and the decoding below stay within the head.
		if (stream.head.size() < RATE_AT + 4 || stream.head.slice(1, 7).get_string_from_ascii() != "vorbis") {
			continue;
		}
		Ref<OggPacketSequence> packets;
		packets.instantiate();
		packets->set_sampling_rate((float)stream.head.decode_u32(RATE_AT));
		packets->set_packet_granule_positions(stream.ends);
		Ref<AudioStreamOggVorbis> sound;
		sound.instantiate();
		sound->set_packet_sequence(packets);
		return sound;
	}
	ERR_FAIL_V_MSG(nullptr, "Ogg file holds no Vorbis sound.");
}

void AudioStreamOggVorbis::_bind_methods() {
	BIND_VALUE(packet_sequence);
	BIND_PROPERTY(loop, set_loop, has_loop);
	BIND_VALUE(loop_offset);
	ClassDB::bind_static_method(
			get_class_static(), D_METHOD("load_from_buffer", "stream_data"), &AudioStreamOggVorbis::load_from_buffer);
	engine::add_sound_format<self_type>("ogg");
}

} // namespace godot
