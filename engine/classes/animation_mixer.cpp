// The base of the nodes that play animations.
#include <godot_cpp/classes/animation_mixer.hpp>

#include "core/engine_class.hpp"

ENGINE_ABSTRACT_CLASS(AnimationMixer)

namespace godot {

void AnimationMixer::_bind_methods() {
	ADD_SIGNAL(MethodInfo("animation_list_changed"));
	ADD_SIGNAL(MethodInfo("animation_libraries_updated"));
	ADD_SIGNAL(MethodInfo("animation_finished", PropertyInfo(Variant::STRING_NAME, "anim_name")));
	ADD_SIGNAL(MethodInfo("animation_started", PropertyInfo(Variant::STRING_NAME, "anim_name")));
	ADD_SIGNAL(MethodInfo("caches_cleared"));
	ADD_SIGNAL(MethodInfo("mixer_applied"));
	ADD_SIGNAL(MethodInfo("mixer_updated"));
}

} // namespace godot
