// The Camera Zoom kind; see the header.
#include "kinds/camera/camera_zoom.h"

void SCCameraZoomAction::_bind_methods() {
	using K = SCCameraZoomAction;
	const auto zooms_to = [](const K &k) { return !k.fits_the_view(); };
	about<K>("Zoom a camera in or out over time, closer for a dialogue or wider for a fight. A 2D camera's zoom is a "
			 "multiplier, where bigger is closer. A 3D camera's is its field of view in degrees, where smaller is "
			 "closer.");
	setting<&K::camera_path>("The camera to zoom. Leave empty for the camera showing the game now.");
	setting<&K::to>(range("0.01,179,0.01,hide_slider"),
			"What to end at, as a zoom multiplier for a 2D camera or a field of view in degrees for a 3D one.")
			.shown_if(zooms_to);
	setting<&K::to_variable>("Read it from this variable instead.").shown_if(zooms_to);
	setting<&K::duration>(seconds(), "Seconds the zoom takes. Zero snaps to it.").shown_if(zooms_to);
	setting<&K::show_height>(distance(),
			"For a 2D camera, zoom so this many pixels of the game fill the height of the window, whatever size the "
			"window is, and keep doing so while the state runs as the window changes size. Pixel art stays the same "
			"size on every screen. Zero zooms to To instead.");
	setting<&K::whole_steps>(
			"With Show Height, zoom only in whole steps (2, 3, 4...), so every pixel of the art is drawn the same "
			"size. A little more than Show Height may then fit.")
			.shown_if([](const K &k) { return k.fits_the_view(); });
	ClassDB::bind_method(D_METHOD("_warn_zoom", "m", "index", "which", "named"), &K::_warn_zoom);
}

String SCCameraZoomAction::_summary() const {
	const String camera = camera_path.is_empty() ? String() : " " + name_in_line(camera_path);
	if (fits_the_view()) {
		return vformat(
				"Zoom%s to show %s pixels tall%s", camera, number(show_height), whole_steps ? ", in whole steps" : "");
	}
	return vformat(
			"Zoom%s to %s%s", camera, number(to), duration > 0 ? vformat(" over %s s", number(duration)) : String());
}

bool SCCameraZoomAction::_finishes_as_it_starts() const {
	return fits_the_view() || (duration <= 0 && is_typed_in("duration"));
}

void SCCameraZoomAction::_warn_zoom(SCMachineBase *m, int index, int which, Node *named) {
	if (which == NOT_A_CAMERA && named) {
		complain(m, index, "%s is not a Camera2D or a Camera3D, so the camera showing the game is zoomed instead.",
				named->get_name());
	} else if (which == NO_CAMERA) {
		complain(m, index,
				"there is no camera to zoom. Leave Camera empty for the camera showing the game, or name a Camera2D or "
				"Camera3D.");
	}
}
