// The Ledge Grab kind; see the header.
#include "kinds/physics/ledge_grab.h"

void SCLedgeGrabAction::_bind_methods() {
	using K = SCLedgeGrabAction;
	about<K>("Catch the top of a wall that a character jumped at and pull it up onto it, so a jump that falls a little "
			 "short becomes a climb. While it climbs it holds its state up and nothing else should move the character, "
			 "so give it a state of its own and leave that on FINISHED. The character has to be against something for "
			 "there to be a ledge, normally because the Move Character in the state before was pushing it into the "
			 "wall. It works on a CharacterBody2D or a CharacterBody3D.");
	setting<&K::body_path>("The character body to pull up. Leave empty for Self, the node this Machine works on.");
	setting<&K::reach_up>(distance(),
			"The highest top it can pull itself onto, measured up from where the character is, in metres in 3D or "
			"pixels in 2D. Anything higher is out of reach and stays a wall.");
	setting<&K::reach_up_variable>(
			"Read the reach from this variable instead, so a stronger character can climb higher.");
	setting<&K::over_the_edge>(distance(),
			"How far over the edge it ends up, in metres in 3D or pixels in 2D. Enough to stand on the ledge and not "
			"teeter on the lip.");
	setting<&K::seconds>(
			SC::seconds(), "How long the pull-up takes, in seconds. Longer reads as an effort, shorter as a vault.");
	setting<&K::grabbed_event>(
			"Event sent as it catches the ledge, for a grunt or a change of animation. Empty sends nothing.");
	setting<&K::no_ledge_event>(
			"Event sent instead when there is no ledge within reach, so the template can go back to falling. Empty "
			"sends nothing. The action finishes right away either way.");
	ClassDB::bind_method(D_METHOD("_warn_ledge_grab", "m", "index", "body"), &K::_warn_ledge_grab);
}

String SCLedgeGrabAction::_summary() const {
	return vformat("Climb a ledge up to %s higher",
			reach_up_variable.is_empty() ? number(reach_up) : String(reach_up_variable));
}

void SCLedgeGrabAction::_warn_ledge_grab(SCMachineBase *m, int index, Node *body) {
	complain(m, index, "%s is not a character body, and only a CharacterBody2D or CharacterBody3D can climb a ledge.",
			body ? name_of(body) : String("nothing"));
}
