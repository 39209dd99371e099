// The kinds about which camera shows the game; see the header.
#include "kinds/camera/current_camera.h"

void SCGetCurrentCameraAction::_bind_methods() {
	using K = SCGetCurrentCameraAction;
	about<K>("Keep the camera showing the game now in a variable, for actions that work with it. On Every Frame the "
			 "variable follows each change of camera.");
	setting<&K::store_in>("The variable that gets the camera.");
	ClassDB::bind_method(D_METHOD("_warn_get_camera", "m", "index", "which", "now"), &K::_warn_get_camera);
}

String SCGetCurrentCameraAction::_summary() const {
	return store_in.is_empty() ? String("Get the camera in use (pick a variable)")
							   : vformat("%s = the camera in use", store_in);
}

void SCGetCurrentCameraAction::_warn_get_camera(SCMachineBase *m, int index, int which, const Variant &now) {
	switch (which) {
		case NO_VARIABLE: complain(m, index, " has no variable to put the camera in. Pick one under Store In."); break;
		case NO_CAMERA:
			complain(m, index,
					"no camera is showing the game, so %s was left empty. Add a Camera2D or Camera3D, or Switch Camera "
					"to one.",
					store_in);
			break;
		case NO_ROOM_FOR_A_NODE:
			complain(m, index,
					"%s holds %s, and a camera is a Node, so it was not changed. Store it in a Node variable.",
					store_in, kind_in_words(now));
			break;
		default: break;
	}
}

void SCSwitchCameraAction::_bind_methods() {
	using K = SCSwitchCameraAction;
	about<K>("Look through another camera, such as one that shows a door opening, and back again with a second one of "
			 "these.");
	setting<&K::camera_path>("The camera to look through. Leave empty for Self, the node this Machine works on.");
	ClassDB::bind_method(D_METHOD("_warn_switch", "m", "index", "node"), &K::_warn_switch);
}

String SCSwitchCameraAction::_summary() const { return vformat("Look through %s", name_in_line(camera_path)); }

void SCSwitchCameraAction::_warn_switch(SCMachineBase *m, int index, Node *node) {
	complain(m, index, "%s is not a camera, so the view stayed as it was. Pick a Camera2D or Camera3D under Camera.",
			node ? name_of(node) : String("nothing"));
}
