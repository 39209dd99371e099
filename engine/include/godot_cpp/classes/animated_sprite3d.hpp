// Shows pictures one after the other in the 3D world.
#pragma once

#include <godot_cpp/classes/sprite_base3d.hpp>
#include <godot_cpp/core/frame_player.hpp>

namespace godot {

class AnimatedSprite3D : public FramePlayer<SpriteBase3D> {
	GDCLASS(AnimatedSprite3D, SpriteBase3D)

public:
	::godot::AABB _get_aabb() const override;

protected:
	static void _bind_methods();
};

} // namespace godot
