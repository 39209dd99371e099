// A place in a clip that moves on by itself: forwards or backwards, once, round and round, or to and fro.
#pragma once

#include <godot_cpp/classes/animation.hpp>

namespace engine {

struct ClipPlace {
	double seconds = 0.0;
	/// Below 0 it goes backwards. A clip that goes to and fro turns it at each end.
	double speed = 1.0;

	/// Moves on by some seconds of the game, at its own speed and another on top. True at the end of a clip that doesn't
	/// loop, which is its beginning for one that goes backwards.
	bool go_on(double p_seconds, double p_speed_scale, const godot::Animation &p_clip);
};

} // namespace engine
