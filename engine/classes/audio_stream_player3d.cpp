// Plays a sound that is heard from a place in the 3D world.
#include <godot_cpp/classes/audio_stream_player3d.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(AudioStreamPlayer3D)

namespace godot {

void AudioStreamPlayer3D::_bind_methods() {
	BIND_VALUE(volume_db, PROPERTY_HINT_RANGE, "-80,24,suffix:dB");
	BIND_VALUE(pitch_scale, PROPERTY_HINT_RANGE, "0.01,4,0.01,or_greater");
	BIND_VALUE(unit_size);
	BIND_VALUE(max_distance);
	BIND_VALUE(bus);
	ADD_SIGNAL(MethodInfo("finished"));
}

} // namespace godot
