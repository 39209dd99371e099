// The Virtual Joystick kind; see the header.
#include "kinds/input/touch_stick.h"

#include "common/addon_script.h"

void SCVirtualJoystickAction::_bind_methods() {
	using K = SCVirtualJoystickAction;
	about<K>("An on-screen joystick for phones and tablets. A thumb that comes down in its part of the screen and "
			 "pushes puts a direction into a variable, the same kind that Get Input Vector gives from the keys, so "
			 "Move Character can walk a character with it. The stick is drawn where the thumb comes down and goes when "
			 "it lifts. To walk with the keys as well, put Get Input Vector above it in the same state, storing into "
			 "the same variable. The thumb has its way while it is down. It carries on for as long as the state is "
			 "active, and does not hold the state up. For buttons beside it, take a TouchScreenButton: the engine's "
			 "other buttons hear one finger alone.");
	setting<&K::area>(choices<K::Area>({{"LEFT_HALF", "Left Half"}, {"RIGHT_HALF", "Right Half"},
							  {"WHOLE_SCREEN", "Whole Screen"}}),
			"The part of the screen a thumb has to come down in to use this stick.");
	setting<&K::store_in>("The variable the direction goes into, as a flat direction from -1 to 1 each way.");
	setting<&K::reach>(range("1,500,1,or_greater,hide_slider"),
			"How far a thumb has to push to reach full speed, in pixels on the screen.");
	setting<&K::show_the_stick>("Draw the stick while a thumb is on it.");
	setting<&K::mouse_counts>("The left mouse button counts as a thumb, so that the game can be tried on a computer.");
	ClassDB::bind_static_method("SCVirtualJoystickAction", D_METHOD("stick_view"), &K::stick_view);
}

String SCVirtualJoystickAction::_summary() const {
	static constexpr const char *areas[] = {"left half", "right half", "whole screen"};
	return area < LEFT_HALF || area > WHOLE_SCREEN ? String()
												   : vformat("%s = the touch stick (%s)", store_in, areas[area]);
}

Ref<Script> SCVirtualJoystickAction::stick_view() {
	static SCAddonScript view("tallowmere_touch_stick_view.gd");
	return view.get();
}
