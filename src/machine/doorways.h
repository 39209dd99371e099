// What a machine would do with a player who has just arrived from another scene; see doorways.cpp.
#pragma once

#include <godot_cpp/variant/packed_string_array.hpp>

class SCMachineState;

/// The events by which no door leads on, as they come only after a while or by chance: so do fights in the grass, and a swamp.
godot::PackedStringArray events_of_no_door(const SCMachineState *p_state);
