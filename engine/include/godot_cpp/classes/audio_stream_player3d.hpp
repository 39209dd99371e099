// Plays a sound that is heard from a place in the 3D world.
#pragma once

#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/core/sound_player.hpp>

namespace godot {

class AudioStreamPlayer3D : public SoundPlayer<Node3D> {
	GDCLASS(AudioStreamPlayer3D, Node3D)

	ENGINE_VALUE(float, unit_size, 10.0f)
	ENGINE_VALUE(float, max_distance, 0.0f)

protected:
	static void _bind_methods();
};

} // namespace godot
