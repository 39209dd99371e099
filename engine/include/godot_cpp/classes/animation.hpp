// A clip: what changes over some seconds.
#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace godot {

class Animation : public Resource {
	GDCLASS(Animation, Resource)

public:
	enum LoopMode {
		LOOP_NONE = 0,
		LOOP_LINEAR = 1,
		LOOP_PINGPONG = 2,
	};

	void set_length(double p_time_sec);
	double get_length() const { return length; }
	void set_loop_mode(Animation::LoopMode p_loop_mode);
	Animation::LoopMode get_loop_mode() const { return loop_mode; }

protected:
	static void _bind_methods();
	bool _set(const StringName &p_name, const Variant &p_value);
	bool _get(const StringName &p_name, Variant &r_ret) const;
	void _get_property_list(List<PropertyInfo> *p_list) const;

private:
	double length = 1.0;
	LoopMode loop_mode = LOOP_NONE;
	/// What a file says of them, by property: "tracks/0/path".
	Dictionary tracks;
};

} // namespace godot

VARIANT_ENUM_CAST(Animation::LoopMode);
