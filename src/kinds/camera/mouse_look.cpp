// The Mouse Look kind; see the header.
#include "kinds/camera/mouse_look.h"

void SCMouseLookAction::_bind_methods() {
	using K = SCMouseLookAction;
	about<K>("Look around with the mouse, the way a first-person game does. Moving the mouse left and right turns the "
			 "body, and moving it up and down tilts the head. The right stick on a gamepad turns it too. 3D only. The "
			 "usual setup is a CharacterBody3D with its Camera3D as a child, with this action on the body and Head set "
			 "to the camera. Put Move Character beside it with Space set to Local, and the player walks the way they "
			 "are looking. It carries on for as long as the state is active, and does not hold the state up. Leaving "
			 "the state gives the mouse back. Where a jump or a shot has a state of its own, put this into the state "
			 "around them, whose Sub States they are. Otherwise the view stands still and the pointer flashes up each "
			 "time. A finger that begins on a button, a slider or a panel does not turn it.");
	const SCHint tilt = range("0,90,0.1,suffix:°,hide_slider");
	setting<&K::node_path>(
			"The node that turns left and right, usually the character's body. Leave empty for Self, the node this "
			"Machine works on.");
	setting<&K::head_path>(
			"The node that tilts up and down, usually the camera under the body. Leave empty to tilt the body itself, "
			"for a camera flying on its own.");
	setting<&K::sensitivity>(range("0,2,0.001,or_greater,hide_slider"),
			"How far the view turns for each pixel the mouse moves, in degrees.");
	setting<&K::stick_speed>(range("0,720,1,or_greater,suffix:°,hide_slider"),
			"How fast the right stick turns the view when pushed all the way, in degrees a second. 0 leaves the stick "
			"alone. Any gamepad's does. For two players, turn each hero with Get Input Vector and Rotate, which can "
			"read an input action of one gamepad.");
	setting<&K::lowest>(tilt, "How far the view can tilt down, in degrees below straight ahead.");
	setting<&K::highest>(tilt, "How far the view can tilt up, in degrees above straight ahead.");
	setting<&K::invert_up_and_down>("Moving the mouse up looks down, as some players prefer.");
	setting<&K::capture_the_mouse>(
			"Hide the mouse and keep it in the window while looking, so it never runs off the edge. Esc gives it back "
			"and a click in the game takes it again. It also comes back when the state is left.");
	setting<&K::smoothing>(range("0,1,0.01,or_greater,suffix:s,hide_slider"),
			"Seconds the view takes to catch up with the mouse, for a softer look. 0 turns at once, which most "
			"shooters use. 0.03 to 0.08 takes the jitter out of a cheap mouse or a shaky stick.");
	ClassDB::bind_static_method("SCMouseLookAction", D_METHOD("stick", "degrees"), &K::stick);
	ClassDB::bind_method(D_METHOD("_warn_mouse_look", "m", "index", "which"), &K::_warn_mouse_look);
}

Vector2 SCMouseLookAction::stick(double degrees) {
	return sc_native_helper(SC_NAME("mouse_look_stick"), Array::make(degrees));
}

String SCMouseLookAction::_summary() const {
	return smoothing > 0 ? "Look around with the mouse, smoothed" : "Look around with the mouse";
}

void SCMouseLookAction::_warn_mouse_look(SCMachineBase *m, int index, int which) {
	if (which == NO_BODY) {
		complain(m, index, "%s is not a 3D node, so nothing turns. Mouse Look is for 3D, so pick the body under Node.",
				name_in_line(node_path));
	} else if (which == NO_HEAD) {
		complain(m, index,
				"%s under Head is not a 3D node, so the view only turns left and right. Pick the camera under Head.",
				name_in_line(head_path));
	}
}
