// The Camera Shake kind; see the header.
#include "kinds/camera/camera_shake.h"

void SCCameraShakeAction::_bind_methods() {
	using K = SCCameraShakeAction;
	about<K>("Rattle the camera for an explosion, a heavy landing or a hit. The shake fades away by itself, and the "
			 "view is put back where it was when the shake ends or the state is left. It moves the camera's offset, "
			 "not its position, so a camera following something keeps following while it shakes.");
	setting<&K::camera_path>("The camera to shake. Leave empty for the camera showing the game now.");
	setting<&K::strength>(distance(), "How far it moves at the worst, in pixels in 2D or metres in 3D.");
	setting<&K::strength_variable>("Read the strength from this variable, so a bigger hit shakes harder.");
	setting<&K::seconds>(SC::seconds(), "Seconds the shake lasts. It fades out over that time.");
	setting<&K::scale_by_setting>(
			"The name of a global number from 0 to 1 that every shake is multiplied by. The Screen Shake slider on an "
			"Options page sets it, so a player who wants less shaking gets less. A game without one shakes at full "
			"strength.");
	setting<&K::wait_for_end>(
			"Finish only when the shake is over. Off finishes straight away and lets it fade while the state carries "
			"on. The shake ends with its state, so leave this ticked where FINISHED leads to the next one.");
	ClassDB::bind_static_method("SCCameraShakeAction", D_METHOD("setting_scale", "setting"), &K::setting_scale);
	ClassDB::bind_method(D_METHOD("_warn_shake", "m", "index", "which", "named"), &K::_warn_shake);
}

double SCCameraShakeAction::setting_scale(const StringName &setting) {
	return sc_native_helper(SC_NAME("camera_shake_setting_scale"), Array::make(setting));
}

String SCCameraShakeAction::_summary() const {
	const String camera = camera_path.is_empty() ? String() : " " + name_in_line(camera_path);
	return vformat("Shake%s by %s for %s s", camera, number(strength), number(seconds));
}

bool SCCameraShakeAction::_finishes_as_it_starts() const {
	return (!wait_for_end && is_typed_in("wait_for_end")) || (seconds <= 0 && is_typed_in("seconds"));
}

void SCCameraShakeAction::_warn_shake(SCMachineBase *m, int index, int which, Node *named) {
	if (which == NOT_A_CAMERA && named) {
		complain(m, index, "%s is not a Camera2D or a Camera3D, so the camera showing the game is shaken instead.",
				named->get_name());
	} else if (which == NO_CAMERA) {
		complain(m, index,
				"there is no camera to shake. Leave Camera empty for the camera showing the game, or name a Camera2D "
				"or Camera3D.");
	}
}
