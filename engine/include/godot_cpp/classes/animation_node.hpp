// What an animation tree is made of: the base of its nodes.
#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace engine {
struct TreePart;
}

namespace godot {

class AnimationNode : public Resource {
	GDCLASS(AnimationNode, Resource)

protected:
	static void _bind_methods();
	friend struct engine::TreePart;
	/// Adds the parameters and the nodes inside to the part that stands for this node in one tree.
	virtual void set_up(engine::TreePart &r_part) const {}
	/// See `TreePart::run`.
	virtual double run(engine::TreePart &r_part, double p_seconds, bool p_afresh) const { return 0.0; }

	/// Trees that are made of it set themselves up again.
	void tell_changed();
	/// A change of a node inside is a change of this one.
	void watch(const Ref<AnimationNode> &p_node);
};

} // namespace godot
