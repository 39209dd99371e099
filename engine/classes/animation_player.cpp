// Plays animations that it holds by name.
#include <godot_cpp/classes/animation_player.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(AnimationPlayer)

namespace godot {

void AnimationPlayer::_bind_methods() {
	BIND_VALUE(speed_scale);
	ADD_SIGNAL(MethodInfo("current_animation_changed", PropertyInfo(Variant::STRING_NAME, "name")));
	ADD_SIGNAL(MethodInfo("animation_changed", PropertyInfo(Variant::STRING_NAME, "old_name"),
			PropertyInfo(Variant::STRING_NAME, "new_name")));
}

} // namespace godot
