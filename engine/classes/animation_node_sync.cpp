// The base of the nodes that mix several animations.
#include <godot_cpp/classes/animation_node_sync.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(AnimationNodeSync)

namespace godot {

void AnimationNodeSync::_bind_methods() {}

} // namespace godot
