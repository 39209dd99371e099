// What an animation tree is made of: the base of its nodes.
#include <godot_cpp/classes/animation_node.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/variant/callable_method_pointer.hpp>

ENGINE_CLASS(AnimationNode)

namespace godot {

void AnimationNode::tell_changed() { emit_signal("tree_changed"); }
void AnimationNode::watch(const Ref<AnimationNode> &p_node) {
	if (p_node.is_valid()) {
		p_node->connect("tree_changed", callable_mp(this, &AnimationNode::tell_changed), CONNECT_REFERENCE_COUNTED);
	}
}

void AnimationNode::_bind_methods() { ADD_SIGNAL(MethodInfo("tree_changed")); }

} // namespace godot
