// The Step Up kind; see the header.
#include "kinds/physics/step_up.h"

void SCStepUpAction::_bind_methods() {
	using K = SCStepUpAction;
	about<K>("Let a walking character climb a step that would otherwise stop it dead, such as a kerb, a stair, the lip "
			 "of a doorway or a low crate. Put it in the same state as the Move Character that walks the character, "
			 "above it in the list, so the step is climbed before the walk is taken. Anything taller than its step "
			 "stays a wall. It works on a CharacterBody2D or a CharacterBody3D.");
	setting<&K::body_path>("The character body to help up. Leave empty for Self, the node this Machine works on.");
	setting<&K::tallest_step>(distance(),
			"The tallest thing it can step up onto, in metres in 3D or pixels in 2D. Anything above this is still a "
			"wall. Keep it below what the character can jump, or there is nothing left for jumping to do.");
	setting<&K::tallest_step_variable>(
			"Read the tallest step from this variable instead, so a bigger character can take a bigger step.");
	setting<&K::stepped_event>(
			"Event sent each time it steps up onto something, for a footstep sound. Empty sends nothing.");
	ClassDB::bind_method(D_METHOD("_warn_step_up", "m", "index", "body"), &K::_warn_step_up);
}

String SCStepUpAction::_summary() const {
	return vformat("Step up onto anything %s or lower",
			tallest_step_variable.is_empty() ? number(tallest_step) : String(tallest_step_variable));
}

void SCStepUpAction::_warn_step_up(SCMachineBase *m, int index, Node *body) {
	complain(m, index,
			"%s is not a character body, and only a CharacterBody2D or CharacterBody3D can be helped up a step.",
			body ? name_of(body) : String("nothing"));
}
