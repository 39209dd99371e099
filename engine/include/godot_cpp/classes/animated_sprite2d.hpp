// Shows pictures one after the other in the 2D world.
#pragma once

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/core/frame_player.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class AnimatedSprite2D : public FramePlayer<Node2D> {
	GDCLASS(AnimatedSprite2D, Node2D)

	ENGINE_FLAG(centered, true)
	ENGINE_VALUE(Vector2, offset)
	ENGINE_VALUE_AS(bool, flip_h, set_flip_h, is_flipped_h, false)
	ENGINE_VALUE_AS(bool, flip_v, set_flip_v, is_flipped_v, false)

protected:
	static void _bind_methods();
};

} // namespace godot
