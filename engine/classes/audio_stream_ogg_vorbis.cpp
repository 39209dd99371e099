// A sound in an Ogg file. Of the file only what tells its length is kept.
#include <godot_cpp/classes/audio_stream_ogg_vorbis.hpp>

#include "core/engine_class.hpp"
#include "core/resource_files.hpp"
#include "core/sound/playing.hpp"

#include <godot_cpp/classes/ogg_packet_sequence.hpp>
#include <godot_cpp/core/error_macros.hpp>

ENGINE_CLASS(AudioStreamOggVorbis)

namespace godot {

ENGINE_RESOURCE_ACCESS(AudioStreamOggVorbis, OggPacketSequence, packet_sequence)

double AudioStreamOggVorbis::_get_length() const {
	return packet_sequence.is_valid() ? get_packet_sequence()->get_length() : 0.0;
}
engine::SoundLoop AudioStreamOggVorbis::loop() const { return {loops, loop_offset, 0.0}; }

/// A file is a row of pages: a head of 27 bytes, the sizes of its parts, the parts. The first part tells the rate.
Ref<AudioStreamOggVorbis> AudioStreamOggVorbis::load_from_buffer(const PackedByteArray &p_stream_data) {
	const PackedByteArray &file = p_stream_data;
	constexpr int64_t PAGE_HEAD = 27;
	constexpr int64_t RATE_AT = 12;
	Ref<OggPacketSequence> packets;
	packets.instantiate();
	PackedInt64Array ends;
	for (int64_t at = 0; at + PAGE_HEAD <= file.size();) {
		ERR_FAIL_COND_V_MSG(file.slice(at, at + 4).get_string_from_ascii() != "OggS", nullptr, "Not an Ogg file.");
		const int64_t parts = file[at + PAGE_HEAD - 1];
		const int64_t content = at + PAGE_HEAD + parts;
		int64_t next = content;
		for (int64_t i = at + PAGE_HEAD; i < content && i < file.size(); i++) {
			next += file[i];
		}
		if (at == 0 && content + RATE_AT + 4 <= file.size()) {
			packets->set_sampling_rate((float)file.decode_u32(content + RATE_AT));
		}
		ends.push_back(file.decode_s64(at + 6));
		at = next;
	}
	ERR_FAIL_COND_V_MSG(ends.is_empty(), nullptr, "Not an Ogg file.");
	packets->set_packet_granule_positions(ends);
	Ref<AudioStreamOggVorbis> sound;
	sound.instantiate();
	sound->set_packet_sequence(packets);
	return sound;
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
