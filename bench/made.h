// Resources for the scenarios, in one line each.
#pragma once

#include <godot_cpp/classes/ref.hpp>
#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/core/class_db.hpp>

#include <initializer_list>
#include <utility>

/// A resource of the class with these settings.
inline godot::Ref<godot::Resource> make(
		const char *p_class, std::initializer_list<std::pair<const char *, godot::Variant>> p_settings) {
	const godot::Ref<godot::Resource> made = godot::ClassDB::instantiate(p_class);
	for (const auto &[name, value] : p_settings) {
		made->set(name, value);
	}
	return made;
}
