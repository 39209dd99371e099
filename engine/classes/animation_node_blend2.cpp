// Mixes two animations.
#include <godot_cpp/classes/animation_node_blend2.hpp>

#include "core/engine_class.hpp"
#include "core/animation/tree_part.hpp"

ENGINE_CLASS(AnimationNodeBlend2)

namespace godot {

void AnimationNodeBlend2::set_up(engine::TreePart &r_part) const { r_part.add_parameter("blend_amount", 0.0); }

double AnimationNodeBlend2::run(engine::TreePart &r_part, double p_seconds, bool p_afresh) const {
	const double first = r_part.run_input(0, p_seconds, p_afresh);
	const double second = r_part.run_input(1, p_seconds, p_afresh);
	// The stronger one tells when it is over.
	return (double)r_part.parameters[0].value > 0.5 ? second : first;
}

void AnimationNodeBlend2::_bind_methods() {}

} // namespace godot
