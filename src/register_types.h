// What the engine calls when the module comes and goes, level by level.
#pragma once

#include <godot_cpp/godot.hpp>

void initialize_module(godot::ModuleInitializationLevel p_level);
void uninitialize_module(godot::ModuleInitializationLevel p_level);
