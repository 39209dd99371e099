// Loads extension modules as the engine does: a `.gdextension` file names a library and its entry point.
#pragma once

#include <godot_cpp/variant/string.hpp>

#include <gdextension_interface.h>

namespace engine {

/// Loads the module that a `.gdextension` file describes and brings it up to the scene level. On failure the reason.
bool load_module(const godot::String &p_file, godot::String &r_problem);
/// The same for an entry point that is linked in.
bool start_module(GDExtensionInitializationFunction p_entry);
/// Takes all modules down again, the last one first.
void stop_modules();

} // namespace engine
