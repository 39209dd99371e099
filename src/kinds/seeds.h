// Seeds that designers type in, where 0 stands for a new one each time.
#pragma once

#include <godot_cpp/variant/utility_functions.hpp>

using namespace godot;

/// Short enough to be read out and typed in again.
inline int64_t new_seed() { return UtilityFunctions::randi_range(1, 999999); }
inline int64_t seed_or_new_one(int64_t p_seed) { return p_seed != 0 ? p_seed : new_seed(); }
