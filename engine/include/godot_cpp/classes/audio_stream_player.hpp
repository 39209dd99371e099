// Plays a sound that is heard the same everywhere.
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/core/sound_player.hpp>

namespace godot {

class AudioStreamPlayer : public SoundPlayer<Node> {
	GDCLASS(AudioStreamPlayer, Node)

protected:
	static void _bind_methods();
};

} // namespace godot
