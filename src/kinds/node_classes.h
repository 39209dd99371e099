// The kinds of node that a designer can name: the engine's classes, the module's own and those of the project's scripts.
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/ref.hpp>
#include <godot_cpp/classes/script.hpp>

using namespace godot;

/// The class that a designer means: "timer" is Timer, "Hurt Box" SCHurtBox. Empty when there is none.
StringName node_class_named(const StringName &p_typed);
bool is_node_class(const StringName &p_class);
/// Whether a game has the engine class. It lacks those of the editor.
bool is_in_games(const StringName &p_class);
bool can_make_node(const StringName &p_class);
/// Null when it can't be made after all. A script's own `_init` runs in it.
Node *new_node(const StringName &p_class);
/// The engine's singleton of this name, or null.
Object *singleton_named(const String &p_name);
/// The script with this `class_name`, or null.
Ref<Script> global_script_named(const String &p_name);
