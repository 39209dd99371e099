// Changes over time that a node or a resource is going through, each kept under a key by the thing that changes.
#pragma once

#include <godot_cpp/classes/ref.hpp>
#include <godot_cpp/classes/tween.hpp>

// Kinds are written in the engine's types throughout.
using namespace godot;

/// Whether the change that the object keeps under this key still goes on.
bool is_changing(const Object *object, const StringName &key);
/// Stops the change that the object keeps under this key, and keeps the other one there, if there is one. An action that
/// waited for the stopped change doesn't know yet: do what is to be done, and then pass the result to end_stopped_change.
Ref<Tween> stop_change(Object *object, const StringName &key, const Ref<Tween> &in_place = Ref<Tween>());
/// Lets the action that waited for the change finish, which can run others.
void end_stopped_change(const Ref<Tween> &stopped);
