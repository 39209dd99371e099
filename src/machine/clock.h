// How long a machine has run, also while it had nothing to do.
//
// A machine that ticks adds up its ticks. One whose callbacks are off notes what the clock of its frames shows, and adds the
// difference when it wakes. So sleeping costs it nothing, and the clocks two additions a frame for the whole process.
#pragma once

#include <algorithm>
#include <cstdint>
#include <utility>

class SCMachineClock {
	/// Seconds that have passed for all machines: idle, idle while not paused, physics, physics while not paused.
	static inline double frame_seconds[4] = {};
	/// How often the idle and the physics clocks have gone on.
	static inline uint64_t frame_ticks[2] = {};

	double seconds = 0.0;
	/// What the clock of its frames showed as it fell asleep; below 0 while it is awake.
	double asleep_since = -1.0;
	/// Which clock that is.
	int frames = 0;
	/// While it sleeps, the tick in which it fell asleep; afterwards the one whose seconds it has already, 0 for none.
	uint64_t tick = 0;

public:
	static void note_frame(bool p_physics, double p_delta, bool p_paused) {
		double *passed = frame_seconds + (p_physics ? 2 : 0);
		passed[0] += p_delta;
		passed[1] += p_paused ? 0 : p_delta;
		frame_ticks[p_physics]++;
	}

	/// Of the whole game, while it isn't paused.
	static double played_seconds() { return frame_seconds[1]; }

	double now() const { return is_asleep() ? seconds + std::max(0.0, frame_seconds[frames] - asleep_since) : seconds; }
	bool is_asleep() const { return asleep_since >= 0.0; }

	/// p_physics: the frames that its machine ticks in.
	void fall_asleep(bool p_physics, bool p_through_pause) {
		frames = (p_physics ? 2 : 0) + (p_through_pause ? 0 : 1);
		asleep_since = frame_seconds[frames];
		tick = frame_ticks[p_physics];
	}
	void wake(bool p_physics) {
		if (is_asleep()) {
			seconds = now();
			asleep_since = -1.0;
			// Woken before its turn in a frame, the machine has that frame's time already.
			tick = tick == frame_ticks[p_physics] ? 0 : frame_ticks[p_physics];
		}
	}
	void go_on(double p_delta) { seconds += p_delta; }
	void go_on_with_frame(bool p_physics, double p_delta) {
		const uint64_t counted_tick = std::exchange(tick, 0);
		if (!counted_tick || counted_tick != frame_ticks[p_physics]) {
			go_on(p_delta);
		}
	}
};
