// The Orbit Camera kind; see the header.
#include "kinds/camera/orbit_camera.h"

void SCOrbitCameraAction::_bind_methods() {
	using K = SCOrbitCameraAction;
	about<K>("A third-person camera. It circles something at a distance, turned by the mouse or the right stick, "
			 "zoomed in and out with the wheel, and pulled in front of a wall so it never looks through one. 3D only. "
			 "Put it on the Camera3D, set Around to the player, and give the player Move Character with Space set to "
			 "Camera. Pushing forward then walks away from the camera, whichever way it is looking. It carries on for "
			 "as long as the state is active, and does not hold the state up. It starts from wherever the camera "
			 "already sits, so place the camera where the view should begin. A drag that begins on a button, a slider "
			 "or a panel does not turn it.");
	const SCHint elevation = range("0,89,0.1,suffix:°,hide_slider");
	setting<&K::camera_path>("The camera. Leave empty for Self, the node this Machine works on.");
	setting<&K::around_path>(
			"What the camera circles, such as the player, a car or a building. Leave empty for Self, when this Machine "
			"is on the player and the camera is another node.");
	setting<&K::height>("How far above that node's feet the camera aims, so it looks at a head.");
	setting<&K::over_the_shoulder>(
			"How far to one side the whole view slides, in metres, so the character stands to one side of the picture "
			"and you can see past it for an over-the-shoulder view. Positive puts it over the right shoulder, negative "
			"the left, and 0 sits straight behind.");
	setting<&K::distance>(SC::distance(), "How far away the camera starts, in metres.");
	setting<&K::closest>(SC::distance(), "How close the wheel can bring it.");
	setting<&K::farthest>(SC::distance(), "How far the wheel can take it.");
	setting<&K::zoom_step>(
			SC::distance(), "How far each notch of the wheel moves it, in metres. 0 leaves the wheel alone.");
	setting<&K::sensitivity>(range("0,2,0.001,or_greater,hide_slider"),
			"How far the view turns for each pixel the mouse moves, in degrees.");
	setting<&K::stick_speed>(range("0,720,1,or_greater,suffix:°,hide_slider"),
			"How fast the right stick turns the view when pushed all the way, in degrees a second. 0 leaves the stick "
			"alone. Any gamepad's does. For two players with a camera each, put the camera below its hero, and turn "
			"the hero with Get Input Vector and Rotate, which can read an input action of one gamepad.");
	setting<&K::lowest>(
			elevation, "How far below the thing it circles the camera may go, in degrees. 0 keeps it level or above.");
	setting<&K::highest>(elevation, "How far above it the camera may go, in degrees.");
	setting<&K::invert_up_and_down>(
			"Moving the mouse up looks down, as some players prefer. The camera rises over the character where it "
			"would normally dip behind it.");
	setting<&K::only_while_held>(
			"Only turn with the mouse while this is held, such as Mouse: Right Button. Empty turns whenever the mouse "
			"moves. The right stick turns the view either way, so a player on a gamepad has nothing to hold down. Set "
			"Stick Speed to 0 to stop that too.");
	setting<&K::capture_the_mouse>(
			"Hide the mouse and keep it in the window while turning. Esc gives it back and a click in the game takes "
			"it again. It also comes back when the state is left. Left off when turning only while something is held, "
			"so the pointer stays free.");
	setting<&K::keep_out_of_walls>(
			"Pull the camera in front of a wall or the floor between it and what it circles, so it never looks through "
			"them.");
	setting<&K::smoothing>(range("0,30,0.01,or_greater,hide_slider"),
			"How quickly the camera catches up with what it circles, as a share of the gap closed each second. 0 "
			"sticks to it exactly.");
	ClassDB::bind_method(D_METHOD("_warn_orbit", "m", "index", "which", "camera"), &K::_warn_orbit);
}

void SCOrbitCameraAction::_warn_orbit(SCMachineBase *m, int index, int which, Node *camera) {
	if (which == CIRCLES_ITSELF) {
		if (camera) {
			complain(m, index,
					"Camera is empty, so it means %s itself, which is also what it circles. Pick the camera in Camera.",
					camera->get_name());
		}
		return;
	}
	const String reason = which == NO_CAMERA ? vformat("%s is not a 3D node", name_in_line(camera_path))
											 : vformat("%s under Around is not a 3D node", name_in_line(around_path));
	complain(m, index,
			"%s, so the camera stays where it is. Pick the Camera3D under Camera and what it circles under Around.",
			reason);
}
