// Plays a sound that is heard the same everywhere.
#include <godot_cpp/classes/audio_stream_player.hpp>

#include "core/sound/player.inl"

ENGINE_CLASS(AudioStreamPlayer)

namespace godot {

template class SoundPlayer<Node>;

void AudioStreamPlayer::_bind_methods() { bind_sound_player<AudioStreamPlayer>(); }

} // namespace godot
