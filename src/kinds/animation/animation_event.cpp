// The words of Animation Event; see the header.
#include "kinds/animation/animation_event.h"

#include "world/animation_trees.h"

void SCAnimationEventAction::_bind_methods() {
	using K = SCAnimationEventAction;
	about<K>("Send an event at a moment in an animation while it plays, for example a footstep sound as each foot "
			 "lands, the sword's hit box on the frame it swings through or a shout at the top of a jump. Each time the "
			 "animation passes the moment, loop after loop, the event is sent again. Works with an AnimationPlayer and "
			 "with an animated sprite in 2D or 3D. For clips that an AnimationTree plays, use a Call Method track that "
			 "calls the Machine's send_event.");
	setting<&K::player_path>(
			"The AnimationPlayer or animated sprite. Leave empty for Self, the node this Machine works on, or the "
			"first one under it.");
	setting<&K::animation_name>("The animation to watch. Empty watches whichever is playing.");
	setting<&K::measured_in>(choices<K::Measure>({{"SECONDS", "Seconds"}, {"FRAMES", "Frames"}}),
			"How the moment below is counted. Seconds suit an AnimationPlayer, and frames suit an animated sprite.");
	setting<&K::at>(range("0,10,0.01,or_greater,hide_slider"),
			"The moment, in seconds from the animation's start or as the frame counting from 0.");
	setting<&K::event_name>("The event sent at that moment.");
	ClassDB::bind_method(D_METHOD("_warn_moment", "m", "index", "which", "node"), &K::_warn_moment);
}

String SCAnimationEventAction::_summary() const {
	const String animation = animation_name.is_empty() ? String("animation") : String(animation_name);
	return vformat("%s moment sends %s", animation.capitalize(), name_or_pick_one(event_name));
}

void SCAnimationEventAction::_warn_moment(SCMachineBase *m, int index, int which, Node *node) {
	if (which == NO_EVENT) {
		complain(m, index, " has no event to send. Pick one under Event Name.");
	} else if (which == NO_PLAYER && !node && !player_path.is_empty()) {
		complain(m, index,
				"Player points at %s, which is not there. Pick an AnimationPlayer or animated sprite under Player.",
				name_in_line(player_path));
	} else if (which == NO_PLAYER) {
		complain(m, index, "there is no AnimationPlayer or animated sprite %s to watch. Pick one under Player.",
				"at or under " + (node ? String(node->get_name()) : String("Self")));
	} else if (which == COUNTS_IN_SECONDS && node) {
		complain(m, index,
				" is set to count in frames, but %s is an AnimationPlayer, which counts in seconds. The number is read "
				"as seconds.",
				node->get_name());
	} else if (which == COUNTS_IN_FRAMES && node) {
		complain(m, index,
				" is set to count in seconds, but %s is an animated sprite, which counts in frames. The number is read "
				"as a frame.",
				node->get_name());
	} else if (const auto *player = Object::cast_to<AnimationPlayer>(node); which == A_TREE_PLAYS_IT && player) {
		const Node *tree = tree_that_drives(player);
		complain(m, index,
				"%s is played by the AnimationTree %s, which doesn't say how far a clip is, so %s is never sent. In "
				"the clip, add a Call Method track for %s with a key that calls send_event.",
				player->get_name(), tree ? String(tree->get_name()) : String(), event_name,
				m ? String(m->get_name()) : String());
	}
}
