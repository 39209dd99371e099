// Plays a sound that is heard from a place in the 2D world.
#pragma once

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/core/sound_player.hpp>

namespace godot {

class AudioStreamPlayer2D : public SoundPlayer<Node2D> {
	GDCLASS(AudioStreamPlayer2D, Node2D)

	ENGINE_VALUE(float, max_distance, 2000.0f)

protected:
	static void _bind_methods();
};

} // namespace godot
