// Plays a clip in an animation tree.
#pragma once

#include <godot_cpp/classes/animation_root_node.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class AnimationNodeAnimation : public AnimationRootNode {
	GDCLASS(AnimationNodeAnimation, AnimationRootNode)

	ENGINE_VALUE(StringName, animation)

protected:
	static void _bind_methods();
	double run(engine::TreePart &r_part, double p_seconds, bool p_afresh) const override;
};

} // namespace godot
