// The base of the nodes that play animations. It runs in idle frames, and only while there is something to play.
#include <godot_cpp/classes/animation_mixer.hpp>

#include "core/engine_class.hpp"
#include "core/frames.hpp"

#include <godot_cpp/classes/animation.hpp>
#include <godot_cpp/classes/animation_library.hpp>
#include <godot_cpp/core/error_macros.hpp>

// Holds animation libraries by name, finds clips in them by names such as "hero/run", and drives
// the playing. Internal processing is on only while the node is both active and running, and each
// such frame hands its delta to go_on(). set_running() also notes the time of the call, which
// _notification() compares with the clock.
ENGINE_ABSTRACT_CLASS(AnimationMixer)

namespace godot {

// Libraries and their clips.

Error AnimationMixer::add_animation_library(const StringName &p_name, const Ref<AnimationLibrary> &p_library) {
	ERR_FAIL_COND_V(p_library.is_null(), ERR_INVALID_PARAMETER);
	// find_animation() cuts a full name at its first slash, so a library with a slash in its name
	// could never be found.
	ERR_FAIL_COND_V_MSG(String(p_name).contains("/"), ERR_INVALID_PARAMETER,
			"Invalid animation library name: \"" + String(p_name) + "\".");
	// Unlike a clip in a library, a library is not replaced by another of the same name: it has to
	// be removed first.
	ERR_FAIL_COND_V_MSG(libraries.has(p_name), ERR_ALREADY_EXISTS,
			"Can't add animation library twice with the same name: \"" + String(p_name) + "\".");
	libraries[p_name] = p_library;
	emit_signal("animation_libraries_updated");
	return OK;
}
void AnimationMixer::remove_animation_library(const StringName &p_name) {
	ERR_FAIL_COND_MSG(
			!libraries.has(p_name), "Animation library can't be found: \"" + String(p_name) + "\". Can't remove it.");
	libraries.erase(p_name);
	emit_signal("animation_libraries_updated");
}
Ref<AnimationLibrary> AnimationMixer::get_animation_library(const StringName &p_name) const {
	ERR_FAIL_COND_V_MSG(
			!libraries.has(p_name), nullptr, "Animation library can't be found: \"" + String(p_name) + "\".");
	return libraries[p_name];
}
TypedArray<StringName> AnimationMixer::get_animation_library_list() const {
	TypedArray<StringName> names;
	names.append_array(libraries.keys());
	return names;
}

Ref<Animation> AnimationMixer::find_animation(const StringName &p_name) const {
	static const StringName unnamed("");
	const String name = p_name;
	const int64_t slash = name.find("/");
	// "hero/run" looks for the clip "run" in the library "hero", and a name without a slash is
	// looked for in the unnamed library. Only the first slash counts, so "hero/a/b" asks for a
	// clip "a/b". A library that isn't there gives an empty Ref and no error, which lets
	// has_animation() ask freely; get_animation() adds the error.
	const Ref<AnimationLibrary> library =
			libraries.get(slash < 0 ? unnamed : StringName(name.left(slash)), Ref<AnimationLibrary>());
	const StringName clip = slash < 0 ? p_name : StringName(name.substr(slash + 1));
	return library.is_valid() && library->has_animation(clip) ? library->get_animation(clip) : Ref<Animation>();
}
bool AnimationMixer::has_animation(const StringName &p_name) const { return find_animation(p_name).is_valid(); }
Ref<Animation> AnimationMixer::get_animation(const StringName &p_name) const {
	const Ref<Animation> clip = find_animation(p_name);
	ERR_FAIL_COND_V_MSG(clip.is_null(), nullptr, "Animation not found: \"" + String(p_name) + "\".");
	return clip;
}
PackedStringArray AnimationMixer::get_animation_list() const {
	PackedStringArray names;
	const Array keys = libraries.keys();
	for (String library : keys) {
		const TypedArray<StringName> clips = Ref<AnimationLibrary>(libraries[library])->get_animation_list();
		for (const String clip : clips) {
			// Builds the names in the form that find_animation() takes apart again.
			names.push_back(library.is_empty() ? clip : library + "/" + clip);
		}
	}
	return names;
}

void AnimationMixer::_set_libraries(const Dictionary &p_libraries) {
	// The old libraries are dropped before the new ones are added, or add_animation_library()
	// would refuse each name that occurs in both.
	libraries.clear();
	const Array names = p_libraries.keys();
	for (const Variant &name : names) {
		add_animation_library(name, p_libraries[name]);
	}
}
/// A scene file may name each library: "libraries/hero".
bool AnimationMixer::_set(const StringName &p_name, const Variant &p_value) {
	if (!p_name.begins_with("libraries/")) {
		return false;
	}
	// A null library or a name already taken gives false, as if the property didn't exist.
	return add_animation_library(p_name.trim_prefix("libraries/"), p_value) == OK;
}

// Running.

void AnimationMixer::set_active(bool p_active) {
	active = p_active;
	// Neither flag changes the other: a node that is made inactive while running goes on
	// processing when it is made active again.
	set_process_internal(active && running);
}
void AnimationMixer::set_running(bool p_running) {
	running = p_running;
	// Taken at each call, also when the node was running already, so a restart counts from now.
	began = engine::clock_usec();
	set_process_internal(active && running);
}
void AnimationMixer::_notification(int p_what) {
	// While the clock still reads the moment of the last set_running(), the frame is passed over.
	// Otherwise a clip started just now would be moved on by a delta that belongs to the time
	// before it.
	if (p_what == NOTIFICATION_INTERNAL_PROCESS && began != engine::clock_usec()) {
		go_on(get_process_delta_time());
	}
}

void AnimationMixer::_bind_methods() {
	BIND_METHOD(add_animation_library, "name", "library");
	BIND_METHOD(remove_animation_library, "name");
	BIND_METHOD(has_animation_library, "name");
	BIND_METHOD(get_animation_library, "name");
	BIND_METHOD(get_animation_library_list);
	BIND_METHOD(has_animation, "name");
	BIND_METHOD(get_animation, "name");
	BIND_METHOD(get_animation_list);
	BIND_FLAG(active);
	BIND_PROPERTY(libraries, _set_libraries, _get_libraries, PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NO_EDITOR);
	for (const char *signal : {"animation_list_changed", "animation_libraries_updated", "caches_cleared",
				 "mixer_applied", "mixer_updated"}) {
		ADD_SIGNAL(MethodInfo(signal));
	}
	for (const char *signal : {"animation_finished", "animation_started"}) {
		ADD_SIGNAL(MethodInfo(signal, PropertyInfo(Variant::STRING_NAME, "anim_name")));
	}
}

} // namespace godot
