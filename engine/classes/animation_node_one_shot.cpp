// Plays an animation once over another. It is asked through a parameter, which is taken back in the tree's next frame.
#include <godot_cpp/classes/animation_node_one_shot.hpp>

#include "core/animation/tree_part.hpp"
#include "core/engine_class.hpp"

#include <algorithm>

// Runs one input all the time and a second one, the shot, when asked to. The request, and whether
// the shot is active, are parameters of the TreePart, and so is the state kept between frames:
// run() reads the request, clears it, runs the inputs and writes back what became of the shot.
ENGINE_CLASS(AnimationNodeOneShot)

namespace godot {

// These are indexes into the parameters, so they must keep the order in which set_up() adds them.
enum Parameter { REQUEST, ACTIVE, INTERNAL_ACTIVE };
enum Input { BELOW, SHOT };

void AnimationNodeOneShot::set_up(engine::TreePart &r_part) const {
	constexpr uint32_t TOLD = PROPERTY_USAGE_EDITOR | PROPERTY_USAGE_READ_ONLY;
	r_part.add_parameter("request", ONE_SHOT_REQUEST_NONE);
	r_part.add_parameter("active", false, TOLD);
	r_part.add_parameter("internal_active", false, TOLD);
}

double AnimationNodeOneShot::run(engine::TreePart &r_part, double p_seconds, bool p_afresh) const {
	constexpr double HAIR = 1e-5;
	const int request = r_part.parameters[REQUEST].value;
	bool active = r_part.parameters[ACTIVE].value;
	// Cleared at once, or the shot would fire anew in each frame.
	r_part.parameters[REQUEST].value = ONE_SHOT_REQUEST_NONE;
	const bool fires = request == ONE_SHOT_REQUEST_FIRE;
	if (fires) {
		active = true;
		// ENDLESS stands for a shot that isn't fading out. Firing again during a fade takes the
		// fade back.
		r_part.fade_left = engine::TreePart::ENDLESS;
	} else if (request == ONE_SHOT_REQUEST_ABORT) {
		active = false;
	} else if (request == ONE_SHOT_REQUEST_FADE_OUT) {
		// The smaller value wins, so asking twice can't lengthen a fade: with 0.1 seconds left and
		// a fadeout_time of 0.5, it stays 0.1.
		r_part.fade_left = std::min(r_part.fade_left, fadeout_time);
	}

	double left = r_part.run_input(BELOW, p_seconds, p_afresh);
	if (active) {
		// A shot that fires begins at its start and is given no time yet, even if it was already
		// playing.
		const double shot = r_part.run_input(SHOT, fires ? 0.0 : p_seconds, fires);
		r_part.fade_left -= fires ? 0.0 : p_seconds;
		// The shot ends with its animation or with its fade, whichever comes first. The hair takes
		// up rounding in the sums of frame times.
		active = shot > HAIR && r_part.fade_left > HAIR;
		left = std::max(left, shot);
	}
	r_part.parameters[ACTIVE].value = active;
	// Goes false as soon as a fade begins, while active holds until the shot is over. This needs
	// an ENDLESS that stays equal to itself when frame time is taken off it.
	r_part.parameters[INTERNAL_ACTIVE].value = active && r_part.fade_left == engine::TreePart::ENDLESS;
	return left;
}

void AnimationNodeOneShot::_bind_methods() {
	BIND_VALUE(fadein_time, PROPERTY_HINT_RANGE, "0,60,0.01,or_greater,suffix:s");
	BIND_VALUE(fadeout_time, PROPERTY_HINT_RANGE, "0,60,0.01,or_greater,suffix:s");
	BIND_ENUM_CONSTANT(ONE_SHOT_REQUEST_NONE);
	BIND_ENUM_CONSTANT(ONE_SHOT_REQUEST_FIRE);
	BIND_ENUM_CONSTANT(ONE_SHOT_REQUEST_ABORT);
	BIND_ENUM_CONSTANT(ONE_SHOT_REQUEST_FADE_OUT);
}

} // namespace godot
