// A sound in an MP3 file.
#pragma once

#include <godot_cpp/classes/audio_stream.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

// Keeps the bytes of an MP3 file with its length and loop settings, and answers the base class's
// questions about them.
class AudioStreamMP3 : public AudioStream {
	GDCLASS(AudioStreamMP3, AudioStream)

public:
	void set_data(const PackedByteArray &p_data);
	PackedByteArray get_data() const { return data; }
	ENGINE_VALUE_AS(bool, loops, set_loop, has_loop, false)
	ENGINE_VALUE(double, loop_offset, 0.0)

	static Ref<AudioStreamMP3> load_from_buffer(const PackedByteArray &p_stream_data);

	double _get_length() const override { return length; }

protected:
	static void _bind_methods();
	engine::SoundLoop loop() const override;

private:
	PackedByteArray data;
	// Handed out by _get_length as it stands, so it must be renewed whenever `data` changes. It is
	// zero until then.
	double length = 0.0;
};

} // namespace godot
