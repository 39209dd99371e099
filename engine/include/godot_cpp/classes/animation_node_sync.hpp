// The base of the nodes that mix several animations.
#pragma once

#include <godot_cpp/classes/animation_node.hpp>

namespace godot {

class AnimationNodeSync : public AnimationNode {
	GDCLASS(AnimationNodeSync, AnimationNode)

protected:
	static void _bind_methods();
};

} // namespace godot
