// What Save Game saves and loads of variables.
//
// Without listed ones it keeps the whole game: all global variables, whoever has them, and what the saving machine has for
// itself. Loaded, the game knows just that, and whatever has come since begins anew. With listed ones it keeps those, and
// nothing else changes when they are loaded. Objects are never saved, nor does a load ever replace one.
#pragma once

#include <godot_cpp/variant/string.hpp>

using namespace godot;

class SCMachineBase;

/// Both say whether it worked. `p_action` lists the variables.
bool save_variables(SCMachineBase *p_machine, Object *p_action, const String &p_path);
bool load_variables(SCMachineBase *p_machine, Object *p_action, const String &p_path);
