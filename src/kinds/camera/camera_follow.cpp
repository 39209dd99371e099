// The Camera Follow kind; see the header.
#include "kinds/camera/camera_follow.h"

void SCCameraFollowAction::_bind_methods() {
	using K = SCCameraFollowAction;
	const auto in_3d = [](const K &k) { return !shown_on_2d(&k); };
	about<K>("Keep a camera moving after a node, such as the player, for as long as the state is active. It does not "
			 "hold the state up. The first time it puts the camera in its place at once, and from then on it catches "
			 "up smoothly.");
	setting<&K::camera_path>("The camera to move. Leave empty for Self, the node this Machine works on.");
	setting<&K::follow_path>("The node to follow.");
	setting<&K::follow_variable>(
			"Follow the node in this variable instead, so the camera can change to another one. While it holds no node "
			"the camera stays where it is.");
	setting<&K::offset>(anything(Variant::VECTOR3), "Where the camera sits, measured from the node that it follows.");
	setting<&K::smoothing>(range("0,30,0.01,or_greater,hide_slider"),
			"How quickly the camera catches up, as a share of the gap closed each second. 0 sticks to its place "
			"exactly.");
	setting<&K::look_at_it>("Turn the camera to face the node that it follows.").shown_if(in_3d);
	setting<&K::behind_it>(
			"Stay behind the node as it turns. Offset is then measured the way the node faces, with Z behind it and X "
			"to its right.")
			.shown_if(in_3d);
	setting<&K::keep_in_sight>("Rise over a wall that hides the node, or come in front of it when it is too high.")
			.shown_if(in_3d);
	ClassDB::bind_method(D_METHOD("_warn_follow", "m", "index", "which", "camera"), &K::_warn_follow);
}

String SCCameraFollowAction::_summary() const {
	const String followed = follow_variable.is_empty() ? name_in_line(follow_path, "") : String(follow_variable);
	return vformat("Follow %s", followed.is_empty() ? String("nothing yet") : followed);
}

void SCCameraFollowAction::_warn_follow(SCMachineBase *m, int index, int which, Node *camera) {
	if (which == NOTHING_TO_FOLLOW) {
		complain(m, index, " has nothing named in Follow, so the camera follows nothing.");
	} else if (which == NO_CAMERA) {
		complain(m, index, "there is no %s to move, so the view stays where it is. Pick the camera under Camera.",
				name_in_line(camera_path, "camera"));
	} else if (which == NOT_A_CAMERA && camera) {
		complain(m, index, "%s is not a Camera2D or a Camera3D, so it is that node being moved, not the camera.",
				camera->get_name());
	}
}
