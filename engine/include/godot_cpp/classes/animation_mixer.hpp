// The base of the nodes that play animations: it holds the clips, in libraries.
#pragma once

#include <godot_cpp/classes/node.hpp>

namespace godot {

class Animation;
class AnimationLibrary;

class AnimationMixer : public Node {
	GDCLASS(AnimationMixer, Node)

public:
	Error add_animation_library(const StringName &p_name, const Ref<AnimationLibrary> &p_library);
	void remove_animation_library(const StringName &p_name);
	bool has_animation_library(const StringName &p_name) const { return libraries.has(p_name); }
	Ref<AnimationLibrary> get_animation_library(const StringName &p_name) const;
	TypedArray<StringName> get_animation_library_list() const;
	/// A clip of a library with a name is called "library/clip".
	bool has_animation(const StringName &p_name) const;
	Ref<Animation> get_animation(const StringName &p_name) const;
	PackedStringArray get_animation_list() const;
	void set_active(bool p_active);
	bool is_active() const { return active; }

protected:
	static void _bind_methods();
	void _notification(int p_what);
	bool _set(const StringName &p_name, const Variant &p_value);
	/// Null when there is none.
	Ref<Animation> find_animation(const StringName &p_name) const;

	/// Whether there is something to play, from the next frame on.
	void set_running(bool p_running);
	virtual void go_on(double p_seconds) = 0;

private:
	Dictionary libraries;
	bool active = true;
	bool running = false;
	/// The clock when it began to run. The frame that runs just then tells of seconds that were over before.
	uint64_t began = 0;

	void _set_libraries(const Dictionary &p_libraries);
	Dictionary _get_libraries() const { return libraries.duplicate(); }
};

} // namespace godot
