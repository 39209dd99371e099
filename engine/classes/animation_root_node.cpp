// A node that can be the root of an animation tree.
#include <godot_cpp/classes/animation_root_node.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(AnimationRootNode)

namespace godot {

void AnimationRootNode::_bind_methods() {}

} // namespace godot
