// Plays a sound that is heard the same everywhere.
#include <godot_cpp/classes/audio_stream_player.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(AudioStreamPlayer)

namespace godot {

void AudioStreamPlayer::_bind_methods() {
	BIND_VALUE(volume_db, PROPERTY_HINT_RANGE, "-80,24,suffix:dB");
	BIND_VALUE(pitch_scale, PROPERTY_HINT_RANGE, "0.01,4,0.01,or_greater");
	BIND_VALUE(bus);
	ADD_SIGNAL(MethodInfo("finished"));
}

} // namespace godot
