// The engine's main loop, taken apart: what the player runs for ever and a test steps by hand.
//
// Everything follows one simulated clock, so a game runs as fast as the machine can and a test chooses its moments.
#pragma once

#include <godot_cpp/classes/main_loop.hpp>

namespace engine {

/// Makes the loop the engine's own and starts it; what was put below a scene tree's root enters the tree here.
void start_main_loop(godot::MainLoop *p_loop);
/// Ends the loop and frees it with everything in it.
void end_main_loop();

/// One turn of the engine: as many physics frames as are due after this many seconds, then an idle frame. Each answers
/// true once the loop wants to end.
bool iterate(double p_seconds);
/// Exactly one idle frame, without physics.
bool run_idle_frame(double p_seconds);
/// Exactly one physics frame, one tick long.
bool run_physics_frame();
/// What `quit` was given, 0 as long as nobody quits.
int exit_code();

/// When servers (physics, navigation, animation) do their share of a frame.
enum class Moment {
	/// Before nodes run in a physics frame: what the last step found is told to them.
	BEFORE_PHYSICS,
	/// After nodes ran in a physics frame: the world moves on by one tick.
	AFTER_PHYSICS,
	/// After nodes ran in an idle frame and deferred calls were made.
	AFTER_IDLE,
	COUNT
};
/// The function gets the frame's scaled seconds. Called once, when the engine starts.
void add_to_frames(Moment p_moment, void (*p_call)(double p_delta));

/// Microseconds since the engine's start, as `Time` tells them.
uint64_t clock_usec();
void set_clock_usec(uint64_t p_usec);
/// Benches measure with the machine's own clock.
void use_real_clock(bool p_real);

} // namespace engine
