// What a machine would do with a player who has just arrived from another scene; see doorways.cpp.
#pragma once

#include <godot_cpp/variant/packed_string_array.hpp>

class SCMachineState;

/// The events that a state sends only by chance.
godot::PackedStringArray events_by_chance(const SCMachineState *p_state);
