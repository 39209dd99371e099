// Making resources and scripts in one line, and seeing an object's properties as the inspector does.
#pragma once

#include <godot_cpp/classes/gd_script.hpp>

#include <gtest/gtest.h>

using namespace godot;

namespace stage {

template <typename T>
Ref<T> make() {
	Ref<T> made;
	made.instantiate();
	return made;
}

/// An object with this script, which extends what its first line says.
inline Variant scripted(const char *p_code, const char *p_path = "") {
	const Ref<GDScript> script = make<GDScript>();
	script->set_source_code(String::utf8(p_code));
	EXPECT_EQ(script->reload(), OK) << p_code;
	if (*p_path) {
		script->take_over_path(p_path);
	}
	return script->new_();
}

/// The description that the inspector gets, with the rules applied.
inline Dictionary property_of(const Object *p_object, const char *p_name) {
	const TypedArray<Dictionary> all = p_object->get_property_list();
	for (int64_t i = 0; i < all.size(); i++) {
		if (String(Dictionary(all[i])["name"]) == p_name) {
			return all[i];
		}
	}
	return Dictionary();
}

inline bool is_shown(const Object *p_object, const char *p_name) {
	return (int64_t)property_of(p_object, p_name).get("usage", 0) & PROPERTY_USAGE_EDITOR;
}

} // namespace stage
