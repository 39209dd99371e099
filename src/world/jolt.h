// Which engine moves the bodies of 3D games: a project chooses, and the two differ in what they tell and keep.
#pragma once

#include <godot_cpp/classes/project_settings.hpp>

using namespace godot;

inline bool has_jolt() {
	return ProjectSettings::get_singleton()->get_setting("physics/3d/physics_engine") == Variant("Jolt Physics");
}
