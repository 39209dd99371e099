// Lets an animation run faster or slower.
#include <godot_cpp/classes/animation_node_time_scale.hpp>

#include "core/engine_class.hpp"
#include "core/animation/tree_part.hpp"

// Hands its input a scaled share of the frame's time and turns the time left back into outer
// seconds.
ENGINE_CLASS(AnimationNodeTimeScale)

namespace godot {

void AnimationNodeTimeScale::set_up(engine::TreePart &r_part) const { r_part.add_parameter("scale", 1.0); }

double AnimationNodeTimeScale::run(engine::TreePart &r_part, double p_seconds, bool p_afresh) const {
	const double scale = r_part.parameters[0].value;
	const double left = r_part.run_input(0, p_seconds * scale, p_afresh);
	// At scale 2, 3 seconds left inside last 1.5 outside. Zero and negative scales skip the
	// division.
	return scale > 0.0 ? left / scale : engine::TreePart::ENDLESS;
}

void AnimationNodeTimeScale::_bind_methods() {}

} // namespace godot
