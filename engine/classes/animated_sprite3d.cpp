// Shows pictures one after the other in the 3D world.
#include <godot_cpp/classes/animated_sprite3d.hpp>

#include "core/animation/frame_player.inl"

#include <godot_cpp/classes/texture2d.hpp>

// Shows the current frame of a SpriteFrames in 3D: the shared FramePlayer template, built here
// over SpriteBase3D, does the playing, and this class adds the box around the picture.
ENGINE_CLASS(AnimatedSprite3D)

namespace godot {

template class FramePlayer<SpriteBase3D>;

AABB AnimatedSprite3D::_get_aabb() const {
	const Ref<SpriteFrames> frames = get_sprite_frames();
	// An unknown animation is caught here, before its frame is asked for, and leaves an empty box.
	const bool shows = frames.is_valid() && frames->has_animation(get_animation());
	const Ref<Texture2D> picture = shows ? frames->get_frame_texture(get_animation(), get_frame()) : nullptr;
	return picture.is_valid() ? box_around(picture->get_size()) : AABB();
}

void AnimatedSprite3D::_bind_methods() { bind_frame_player<AnimatedSprite3D>(); }

} // namespace godot
