// Lets a bus sound as in a hall or a cave.
#include <godot_cpp/classes/audio_effect_reverb.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(AudioEffectReverb)

namespace godot {

void AudioEffectReverb::_bind_methods() {
	BIND_VALUE(room_size, PROPERTY_HINT_RANGE, "0,1,0.01");
	BIND_VALUE(damping, PROPERTY_HINT_RANGE, "0,1,0.01");
	BIND_VALUE(dry, PROPERTY_HINT_RANGE, "0,1,0.01");
	BIND_VALUE(wet, PROPERTY_HINT_RANGE, "0,1,0.01");
}

} // namespace godot
