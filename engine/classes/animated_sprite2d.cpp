// Shows pictures one after the other in the 2D world.
#include <godot_cpp/classes/animated_sprite2d.hpp>

#include "core/animation/frame_player.inl"

ENGINE_CLASS(AnimatedSprite2D)

namespace godot {

template class FramePlayer<Node2D>;

void AnimatedSprite2D::_bind_methods() {
	bind_frame_player<AnimatedSprite2D>();
	BIND_FLAG(centered);
	BIND_VALUE(offset);
	BIND_PROPERTY(flip_h, set_flip_h, is_flipped_h);
	BIND_PROPERTY(flip_v, set_flip_v, is_flipped_v);
}

} // namespace godot
