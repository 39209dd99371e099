// A node that can be the root of an animation tree.
#pragma once

#include <godot_cpp/classes/animation_node.hpp>

namespace godot {

class AnimationRootNode : public AnimationNode {
	GDCLASS(AnimationRootNode, AnimationNode)

protected:
	static void _bind_methods();
};

} // namespace godot
