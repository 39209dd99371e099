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

/// When servers (physics, navigation, sound...) do their share of a frame, in this order.
enum class Moment {
	/// A physics frame begins: signals and lists of overlaps tell what the last step found.
	TELL_TOUCHES,
	/// Then what is below the pointer gets the events that waited for it.
	PICK,
	/// After `physics_frame` and the nodes: navigation takes in changes and sends `velocity_computed`.
	NAVIGATE,
	/// Last, bodies move, and contacts and overlaps are found.
	MOVE_BODIES,
	/// In an idle frame, after the nodes ran and deferred calls were made: sounds go on.
	PLAY_SOUNDS,
	/// After everything in an idle frame: the picture is made.
	DRAW,
	COUNT
};
/// Moments of a physics frame hand over its scaled seconds, those of an idle frame the real ones. One moment's calls run
/// in no certain order. Called once, when the engine starts.
void add_to_frames(Moment p_moment, void (*p_call)(double p_delta));

/// Microseconds since the engine's start, as `Time` tells them.
uint64_t clock_usec();
void set_clock_usec(uint64_t p_usec);
/// Benches measure with the machine's own clock.
void use_real_clock(bool p_real);

} // namespace engine
