// Lets an animation run faster or slower.
#pragma once

#include <godot_cpp/classes/animation_node.hpp>

namespace godot {

class AnimationNodeTimeScale : public AnimationNode {
	GDCLASS(AnimationNodeTimeScale, AnimationNode)

protected:
	static void _bind_methods();
	void set_up(engine::TreePart &r_part) const override;
	double run(engine::TreePart &r_part, double p_seconds, bool p_afresh) const override;
};

} // namespace godot
