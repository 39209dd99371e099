// A clip. It plays for as long as it should, but its tracks move nothing: they are only kept for the file.
#include <godot_cpp/classes/animation.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/core/error_macros.hpp>

// Holds the length and loop mode of a clip, and keeps each property under "tracks/" unread in a
// dictionary, so that saving gives back what loading put in. A new length or loop mode emits the
// changed signal, while track data is stored silently.
ENGINE_CLASS(Animation)

namespace godot {

void Animation::set_length(double p_time_sec) {
	// Negative lengths become 0, and so does NaN, since it fails the comparison.
	length = p_time_sec > 0.0 ? p_time_sec : 0.0;
	emit_changed();
}
void Animation::set_loop_mode(Animation::LoopMode p_loop_mode) {
	loop_mode = p_loop_mode;
	emit_changed();
}

bool Animation::_set(const StringName &p_name, const Variant &p_value) {
	if (!p_name.begins_with("tracks/")) {
		return false;
	}
	tracks[p_name] = p_value;
	return true;
}
bool Animation::_get(const StringName &p_name, Variant &r_ret) const {
	r_ret = tracks.get(p_name, Variant());
	return tracks.has(p_name);
}
void Animation::_get_property_list(List<PropertyInfo> *p_list) const {
	const Array names = tracks.keys();
	for (const Variant &name : names) {
		// The type is taken from the stored value, and the usage has it saved without showing it
		// in the inspector.
		p_list->push_back(
				PropertyInfo(tracks[name].get_type(), name, PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NO_EDITOR));
	}
}

void Animation::_bind_methods() {
	BIND_VALUE(length, PROPERTY_HINT_RANGE, "0.001,99999,0.001,suffix:s");
	BIND_VALUE(loop_mode, PROPERTY_HINT_ENUM, "None,Linear,Ping-Pong");
	BIND_ENUM_CONSTANT(LOOP_NONE);
	BIND_ENUM_CONSTANT(LOOP_LINEAR);
	BIND_ENUM_CONSTANT(LOOP_PINGPONG);
}

} // namespace godot
