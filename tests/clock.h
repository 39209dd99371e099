// The engine's clock, which stands still until a test moves it. The library must be loaded before the engine.
#pragma once

#include <cstdint>

namespace stage_clock {

/// Time goes on by so many microseconds. Other threads that nap wake when theirs has come, one after the other, and have
/// gone to sleep again when this returns.
void move(uint64_t p_usec);
/// It is suddenly later, and whoever naps does so for as long as before.
void leap(uint64_t p_usec);
/// From now on time goes on by itself, for good.
void let_go();

} // namespace stage_clock
