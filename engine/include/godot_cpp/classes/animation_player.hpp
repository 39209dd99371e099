// Plays animations that it holds by name.
#pragma once

#include <godot_cpp/classes/animation_mixer.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class AnimationPlayer : public AnimationMixer {
	GDCLASS(AnimationPlayer, AnimationMixer)

	ENGINE_VALUE(float, speed_scale, 1.0f)

protected:
	static void _bind_methods();
};

} // namespace godot
