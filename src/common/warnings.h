// What a designer is told while the game runs. Each warning names the machine, the thing and the fix, and is shown once.
#pragma once

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/classes/script.hpp>

using namespace godot;

/// The add-on's script that shows each warning once; null while it can't be loaded.
Script *warnings_script();
/// Shows a whole sentence once for this action of this machine.
void warn_once(Object *p_machine, int p_index, const String &p_message);
/// Shows it once for this key of this machine, or of a template for all machines that run it.
void warn_once_for(Object *p_about, const String &p_key, const String &p_message);
/// Shows it every time; the caller has decided that it is worth showing.
void say_warning(const String &p_message);
