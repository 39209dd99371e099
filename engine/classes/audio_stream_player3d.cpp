// Plays a sound that is heard from a place in the 3D world.
#include <godot_cpp/classes/audio_stream_player3d.hpp>

#include "core/sound/player.inl"

ENGINE_CLASS(AudioStreamPlayer3D)

namespace godot {

template class SoundPlayer<Node3D>;

void AudioStreamPlayer3D::_bind_methods() {
	bind_sound_player<AudioStreamPlayer3D>();
	BIND_VALUE(unit_size);
	BIND_VALUE(max_distance);
}

} // namespace godot
