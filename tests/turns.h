// The engine's main loop, step by step. Tests run on a stack of their own beside it, and the engine goes on for as long as
// they want.
#pragma once

#include <gdextension_interface.h>

namespace engine {

/// One whole turn: as many physics frames as are due after this many seconds, then an idle frame. Like the others it
/// answers true once the game has ended.
bool iterate(double p_seconds);
/// An idle frame of this length, without physics. The clock stays where it is: what asks that, or ignores the engine's
/// time scale, needs whole turns.
bool run_idle_frame(double p_seconds);
/// A physics frame, after which an idle frame waits until the test steps on.
bool run_physics_frame();
bool has_ended();

/// What the engine calls in the main loop. The first turn begins the tests, and when they return, it quits.
GDExtensionMainLoopCallbacks main_loop_callbacks(int (*p_tests)());
/// For a test that ended the game: the engine exits, and nothing behind this is run.
[[noreturn]] void leave();

} // namespace engine
