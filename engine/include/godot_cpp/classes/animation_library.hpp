// Clips by name.
#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace godot {

// Holds its clips in a single dictionary, which the named methods search and change, and which
// _set_data and _get_data pass as a whole.
class Animation;

class AnimationLibrary : public Resource {
	GDCLASS(AnimationLibrary, Resource)

public:
	Error add_animation(const StringName &p_name, const Ref<Animation> &p_animation);
	void remove_animation(const StringName &p_name);
	bool has_animation(const StringName &p_name) const { return clips.has(p_name); }
	Ref<Animation> get_animation(const StringName &p_name) const;
	TypedArray<StringName> get_animation_list() const;

protected:
	static void _bind_methods();

private:
	Dictionary clips;

	void _set_data(const Dictionary &p_data);
	// The copy keeps callers from adding or removing names here.
	Dictionary _get_data() const { return clips.duplicate(); }
};

} // namespace godot
