// The Head Bob kind; see the header.
#include "kinds/camera/head_bob.h"

void SCHeadBobAction::_bind_methods() {
	using K = SCHeadBobAction;
	about<K>("Bob the view as a first-person character walks, and dip it when they land, so moving feels like walking, "
			 "not gliding. The faster the character goes, the harder the view bobs. Standing still or in the air it "
			 "settles. Put a plain Node3D between the body and its camera (Body > Head > Camera3D) and bob that, so "
			 "looking up and down on the camera is never disturbed. 3D only. It carries on for as long as the state is "
			 "active, does not hold the state up, and puts the node back where it was when the state is left.");
	setting<&K::node_path>(
			"The node that bobs, placed between the body and the camera. Leave empty for Self, the node this Machine "
			"works on. On a character's body, that is the camera showing the game under it.");
	setting<&K::body_path>(
			"The character whose walking drives the bob, a CharacterBody3D. Leave empty for the character the bobbing "
			"node is under.");
	setting<&K::height>(distance(), "How far the view dips with each step, in metres.");
	setting<&K::sway>(range("0,1,0.001,or_greater,hide_slider"),
			"How far the view rocks from side to side over two steps, in metres.");
	setting<&K::stride>(range("0.01,10,0.01,or_greater,hide_slider"),
			"How far one step carries the character at Full Speed, in metres. Longer strides bob more slowly. Going "
			"faster lengthens the stride and going slower shortens it, as a running person takes longer steps as well "
			"as quicker ones.");
	setting<&K::full_speed>(distance(),
			"The speed that gives a full bob, in metres a second. Slower bobs less and faster bobs more, up to half as "
			"much again.");
	setting<&K::landing_dip>(distance(),
			"How far the view dips on a hard landing, in metres. Gentle drops dip less. 0 leaves landings alone.");
	setting<&K::landed_event>("Send this event when the character lands from a fall, for a thud or dust.");
	setting<&K::step_event>(
			"Send this event as each foot comes down, for a footstep sound. Faster walking sends it more often.");
	ClassDB::bind_method(D_METHOD("stride_at", "speed"), &K::stride_at);
	ClassDB::bind_method(D_METHOD("_warn_head_bob", "m", "index", "which", "bobbing"), &K::_warn_head_bob);
}

double SCHeadBobAction::stride_at(double speed) const {
	return sc_native_helper(SC_NAME("head_bob_stride_at"), Array::make(stride, full_speed, speed));
}

String SCHeadBobAction::_summary() const {
	return vformat("Bob %s as it walks%s", name_in_line(node_path), landing_dip > 0 ? ", dipping on landing" : "");
}

void SCHeadBobAction::_warn_head_bob(SCMachineBase *m, int index, int which, Node *bobbing) {
	if (which == NO_NODE) {
		complain(m, index,
				"%s is not a 3D node, so nothing bobs. Pick the node between the body and the camera under Node.",
				name_in_line(node_path));
	} else if (which == NO_BODY && (bobbing || !body_path.is_empty())) {
		const String reason = body_path.is_empty() ? vformat("%s is not under a CharacterBody3D", name_of(bobbing))
												   : vformat("%s is not a CharacterBody3D", name_in_line(body_path));
		complain(m, index, "%s, so there is no walking to bob with. Pick the character under Body.", reason);
	}
}
