// Clips by name.
#include <godot_cpp/classes/animation_library.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/animation.hpp>
#include <godot_cpp/core/error_macros.hpp>

// Keeps clips in a dictionary by name and tells of additions and removals by signal. Scripts and
// the stored _data property both go through add_animation(), so names and clips from a file meet
// the same checks.
ENGINE_CLASS(AnimationLibrary)

namespace godot {

Error AnimationLibrary::add_animation(const StringName &p_name, const Ref<Animation> &p_animation) {
	const String name = p_name;
	// The slash is kept out because AnimationMixer::find_animation() splits a full name there into
	// library and clip.
	ERR_FAIL_COND_V_MSG(name.contains("/") || name.contains(":") || name.contains(",") || name.contains("["),
			ERR_INVALID_PARAMETER, "Invalid animation name: '" + name + "'.");
	ERR_FAIL_COND_V(p_animation.is_null(), ERR_INVALID_PARAMETER);
	// A clip that already has this name is replaced, and animation_added is sent for it again.
	clips[p_name] = p_animation;
	emit_signal("animation_added", p_name);
	return OK;
}
void AnimationLibrary::remove_animation(const StringName &p_name) {
	ERR_FAIL_COND_MSG(!clips.has(p_name), "Animation not found: " + String(p_name) + ".");
	clips.erase(p_name);
	emit_signal("animation_removed", p_name);
}
Ref<Animation> AnimationLibrary::get_animation(const StringName &p_name) const {
	ERR_FAIL_COND_V_MSG(!clips.has(p_name), nullptr, "Animation not found: \"" + String(p_name) + "\".");
	return clips[p_name];
}
TypedArray<StringName> AnimationLibrary::get_animation_list() const {
	TypedArray<StringName> names;
	names.append_array(clips.keys());
	return names;
}

void AnimationLibrary::_set_data(const Dictionary &p_data) {
	// The old clips go without animation_removed signals. An entry that add_animation() refuses is
	// reported and left out, and the others still get in.
	clips.clear();
	const Array names = p_data.keys();
	for (const Variant &name : names) {
		add_animation(name, p_data[name]);
	}
}

void AnimationLibrary::_bind_methods() {
	BIND_METHOD(add_animation, "name", "animation");
	BIND_METHOD(remove_animation, "name");
	BIND_METHOD(has_animation, "name");
	BIND_METHOD(get_animation, "name");
	BIND_METHOD(get_animation_list);
	BIND_PROPERTY(_data, _set_data, _get_data, PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NO_EDITOR);
	for (const char *signal : {"animation_added", "animation_removed"}) {
		ADD_SIGNAL(MethodInfo(signal, PropertyInfo(Variant::STRING_NAME, "name")));
	}
}

} // namespace godot
