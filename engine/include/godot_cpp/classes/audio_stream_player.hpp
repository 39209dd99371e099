// Plays a sound that is heard the same everywhere.
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class AudioStreamPlayer : public Node {
	GDCLASS(AudioStreamPlayer, Node)

	ENGINE_VALUE(float, volume_db, 0.0f)
	ENGINE_VALUE(float, pitch_scale, 1.0f)
	ENGINE_VALUE(StringName, bus, "Master")

protected:
	static void _bind_methods();
};

} // namespace godot
