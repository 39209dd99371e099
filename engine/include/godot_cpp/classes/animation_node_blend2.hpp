// Mixes two animations.
#pragma once

#include <godot_cpp/classes/animation_node_sync.hpp>

namespace godot {

// Overrides both steps of an animation node, set_up and run. Both are const, so what changes while
// playing belongs in each tree's TreePart.
class AnimationNodeBlend2 : public AnimationNodeSync {
	GDCLASS(AnimationNodeBlend2, AnimationNodeSync)

protected:
	static void _bind_methods();
	void set_up(engine::TreePart &r_part) const override;
	double run(engine::TreePart &r_part, double p_seconds, bool p_afresh) const override;
};

} // namespace godot
