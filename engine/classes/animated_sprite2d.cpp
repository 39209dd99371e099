// Shows pictures one after the other in the 2D world.
#include <godot_cpp/classes/animated_sprite2d.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(AnimatedSprite2D)

namespace godot {

void AnimatedSprite2D::_bind_methods() {
	BIND_FLAG(centered);
	BIND_VALUE(offset);
	BIND_PROPERTY(flip_h, set_flip_h, is_flipped_h);
	BIND_PROPERTY(flip_v, set_flip_v, is_flipped_v);
	BIND_VALUE(speed_scale);
	ADD_SIGNAL(MethodInfo("sprite_frames_changed"));
	ADD_SIGNAL(MethodInfo("animation_changed"));
	ADD_SIGNAL(MethodInfo("frame_changed"));
	ADD_SIGNAL(MethodInfo("animation_looped"));
	ADD_SIGNAL(MethodInfo("animation_finished"));
}

} // namespace godot
