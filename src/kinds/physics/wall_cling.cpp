// The Wall Cling kind; see the header.
#include "kinds/physics/wall_cling.h"

void SCWallClingAction::_bind_methods() {
	using K = SCWallClingAction;
	about<K>("Catch a character falling past a wall, so it slides down slowly or stops on the wall altogether. With a "
			 "Jump set to go off walls it is the other half of wall jumping, and on its own it turns a shaft into "
			 "something a player can climb. Put it beside the Move Character that walks the character. It does nothing "
			 "while the character is on the ground or nowhere near a wall. It works on a CharacterBody2D or a "
			 "CharacterBody3D.");
	setting<&K::body_path>("The character body to catch. Leave empty for Self, the node this Machine works on.");
	setting<&K::slide_speed>(distance(),
			"How fast it slides down the wall, in metres per second in 3D or pixels per second in 2D. Zero sticks to "
			"the wall and does not slide at all.");
	setting<&K::slide_speed_variable>(
			"Read the sliding speed from this variable instead, so a better grip can be earned.");
	setting<&K::only_while_held>(
			"It only clings while this control is held, so a player has to press into the wall to hold on. Empty "
			"clings whenever it touches a wall.");
	setting<&K::lets_go_after>(SC::seconds(),
			"Let go by itself after this many seconds on the wall, so a wall is no place to rest. It takes hold again "
			"only after leaving the wall, landing, or letting the control go. Zero holds on for as long as the state "
			"runs.");
	setting<&K::clinging_event>("Event sent the moment it catches the wall. Empty sends nothing.");
	setting<&K::let_go_event>(
			"Event sent the moment it comes off, because it landed, left the wall, let the control go or ran out of "
			"time. Empty sends nothing.");
	ClassDB::bind_method(D_METHOD("_warn_wall_cling", "m", "index", "body"), &K::_warn_wall_cling);
}

String SCWallClingAction::_summary() const {
	const String held = only_while_held.is_empty() ? String() : vformat(" while %s is held", only_while_held);
	if (slide_speed_variable.is_empty() && slide_speed <= 0) {
		return vformat("Cling to walls%s", held);
	}
	return vformat("Cling to walls, sliding %s%s",
			slide_speed_variable.is_empty() ? number(slide_speed) : String(slide_speed_variable), held);
}

void SCWallClingAction::_warn_wall_cling(SCMachineBase *m, int index, Node *body) {
	complain(m, index, "%s is not a character body, and only a CharacterBody2D or CharacterBody3D can cling to a wall.",
			body ? name_of(body) : String("nothing"));
}
