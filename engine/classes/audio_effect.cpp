// Changes how everything on a mixer bus sounds: the base of all effects.
#include <godot_cpp/classes/audio_effect.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(AudioEffect)

namespace godot {

void AudioEffect::_bind_methods() {}

} // namespace godot
