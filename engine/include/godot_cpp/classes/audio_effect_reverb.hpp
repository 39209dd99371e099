// Lets a bus sound as in a hall or a cave.
#pragma once

#include <godot_cpp/classes/audio_effect.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class AudioEffectReverb : public AudioEffect {
	GDCLASS(AudioEffectReverb, AudioEffect)

	ENGINE_VALUE(float, room_size, 0.8f)
	ENGINE_VALUE(float, damping, 0.5f)
	ENGINE_VALUE(float, dry, 1.0f)
	ENGINE_VALUE(float, wet, 0.5f)

protected:
	static void _bind_methods();
};

} // namespace godot
