// Moves on through a clip.
#include "core/animation/clip.hpp"

#include <godot_cpp/core/math.hpp>

#include <algorithm>

namespace engine {

using namespace godot;

// Adds the scaled time to the place, then fits the result to the clip's loop mode: held at the
// ends, wrapped round, or mirrored with the speed turned.
bool ClipPlace::go_on(double p_seconds, double p_speed_scale, const Animation &p_clip) {
	const double length = p_clip.get_length();
	const double whole_speed = speed * p_speed_scale;
	const double next = seconds + p_seconds * whole_speed;
	if (p_clip.get_loop_mode() == Animation::LOOP_NONE) {
		// A speed of -0 still looks backwards.
		const double end = std::signbit(whole_speed) ? 0.0 : length;
		seconds = std::clamp(next, 0.0, length);
		if (!Math::is_equal_approx(seconds, end)) {
			return false;
		}
		seconds = end;
		return true;
	}
	// Keeps the divisions below from a length of 0.
	if (length <= 0.0) {
		seconds = 0.0;
	} else if (p_clip.get_loop_mode() == Animation::LOOP_LINEAR) {
		seconds = Math::fposmod(next, length);
	} else {
		// An odd number of lengths means the way back: at length 2, a next of 2.5 gives floor 1,
		// so speed flips and the place is 1.5.
		const bool turns = std::fmod(std::floor(next / length), 2.0) != 0.0;
		speed *= turns ? -1.0 : 1.0;
		seconds = Math::pingpong(next, length);
	}
	return false;
}

} // namespace engine
