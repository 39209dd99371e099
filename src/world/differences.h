// How a thing in the running game differs from a fresh one out of the same file: what a scene that is left or saved has to
// remember of it. A thing that is as in its file has none.
//
// They are a table that can be written to a file: "groups", "properties" by name, "files" for resources of the project, and "within"
// with the differences of resources that belong to the thing alone, such as a painted material.
#pragma once

#include <godot_cpp/core/object.hpp>
#include <godot_cpp/variant/dictionary.hpp>

using namespace godot;

/// As it is at rest: what passes isn't noted.
Dictionary differences(const Object *p_object, const Object *p_fresh);
/// Makes it differ in just that, where it can have been noted. Players may have changed the table.
void make_differ(Object *p_object, const Object *p_fresh, const Dictionary &p_differences);
