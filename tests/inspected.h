// Making resources and scripts in one line, and seeing an object's properties as the inspector does.
#pragma once

#include <godot_cpp/classes/gd_script.hpp>

#include <gtest/gtest.h>

namespace stage {

template <typename T>
godot::Ref<T> make() {
	godot::Ref<T> made;
	made.instantiate();
	return made;
}

/// An object with this script, which extends what its first line says.
inline godot::Variant scripted(const char *p_code, const char *p_path = "") {
	const godot::Ref<godot::GDScript> script = make<godot::GDScript>();
	script->set_source_code(godot::String::utf8(p_code));
	EXPECT_EQ(script->reload(), godot::OK) << p_code;
	if (*p_path) {
		script->take_over_path(p_path);
	}
	return script->new_();
}

/// The description that the inspector gets, with the rules applied.
inline godot::Dictionary property_of(const godot::Object *p_object, const char *p_name) {
	const godot::TypedArray<godot::Dictionary> all = p_object->get_property_list();
	for (int64_t i = 0; i < all.size(); i++) {
		if (godot::String(godot::Dictionary(all[i])["name"]) == p_name) {
			return all[i];
		}
	}
	return godot::Dictionary();
}

inline bool is_shown(const godot::Object *p_object, const char *p_name) {
	return (int64_t)property_of(p_object, p_name).get("usage", 0) & godot::PROPERTY_USAGE_EDITOR;
}

} // namespace stage
