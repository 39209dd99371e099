// Plays a clip in an animation tree.
#include <godot_cpp/classes/animation_node_animation.hpp>

#include "core/engine_class.hpp"
#include "core/animation/tree_part.hpp"

#include <godot_cpp/classes/animation_tree.hpp>

// Plays one clip of the tree. The place in the clip is kept in the TreePart and not in this node,
// which is why run() can be const.
ENGINE_CLASS(AnimationNodeAnimation)

namespace godot {

double AnimationNodeAnimation::run(engine::TreePart &r_part, double p_seconds, bool p_afresh) const {
	const Ref<Animation> clip = r_part.tree->clip(animation);
	// A clip that can't be found counts as over at once.
	if (clip.is_null()) {
		return 0.0;
	}
	if (p_afresh) {
		r_part.place = engine::ClipPlace();
	}
	r_part.place.go_on(p_seconds, 1.0, *clip.ptr());
	// Tells how long the clip still has: one of 2 seconds that stands at 1.5 gives 0.5. A looping
	// clip has no end to wait for.
	return clip->get_loop_mode() == Animation::LOOP_NONE ? clip->get_length() - r_part.place.seconds
														 : engine::TreePart::ENDLESS;
}

void AnimationNodeAnimation::_bind_methods() { BIND_VALUE(animation); }

} // namespace godot
