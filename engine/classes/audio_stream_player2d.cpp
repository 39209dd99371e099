// Plays a sound that is heard from a place in the 2D world.
#include <godot_cpp/classes/audio_stream_player2d.hpp>

#include "core/sound/player.inl"

ENGINE_CLASS(AudioStreamPlayer2D)

namespace godot {

template class SoundPlayer<Node2D>;

void AudioStreamPlayer2D::_bind_methods() {
	bind_sound_player<AudioStreamPlayer2D>();
	BIND_VALUE(max_distance);
}

} // namespace godot
