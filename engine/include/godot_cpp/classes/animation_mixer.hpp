// The base of the nodes that play animations.
#pragma once

#include <godot_cpp/classes/node.hpp>

namespace godot {

class AnimationMixer : public Node {
	GDCLASS(AnimationMixer, Node)

protected:
	static void _bind_methods();
};

} // namespace godot
