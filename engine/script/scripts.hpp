// Scripts as files: loading them, the names they declare, and where their text comes from.
#pragma once

#include <godot_cpp/classes/gd_script.hpp>

namespace engine {

using namespace godot;

/// The script of that file: the same object each time. Null when there is no such file; one with errors is given all
/// the same, writes what is wrong to the error output, and can't be instantiated.
Ref<GDScript> load_script(const String &p_path);

/// Makes every `class_name` in the project's .gd files and every autoload of its settings known, and forgets those found
/// before.
void register_global_scripts();
/// The file that declares a global class, or an empty text.
String global_script_path(const StringName &p_name);

/// Where script texts come from. Answers false when there is no such file.
using ReadText = bool (*)(const String &p_path, String &r_text);
void set_script_reader(ReadText p_read);
/// What `load` and `preload` do with files that aren't scripts.
using LoadResource = Variant (*)(const String &p_path);
void set_resource_loader(LoadResource p_load);

/// Lets go of all loaded scripts, at the engine's end.
void forget_scripts();

} // namespace engine
