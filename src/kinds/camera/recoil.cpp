// The Recoil kind; see the header.
#include "kinds/camera/recoil.h"

void SCRecoilAction::_bind_methods() {
	using K = SCRecoilAction;
	about<K>("Kick the view up, and a little to one side, the way a gun climbs in the hands when it fires, then let "
			 "most of it come back down. Put it in the state that fires one shot. Held fire climbs, because each kick "
			 "comes before the last one has settled, and letting go lets the view settle again. It tilts the node "
			 "Mouse Look tilts, usually the camera, on top of wherever the player is looking, so looking around while "
			 "firing works as it should. 3D only. It never holds the state up, and the view keeps settling after the "
			 "state is left.");
	const SCHint degrees = range("0,30,0.01,or_greater,suffix:°,hide_slider");
	setting<&K::node_path>(
			"The node that tilts up and down, usually the camera. Leave empty for Self, the node this Machine works "
			"on. On a character's body, that is the camera showing the game under it, as tipping the body itself would "
			"tip the whole character over.");
	setting<&K::climb>(degrees, "How far each shot kicks the view up, in degrees.");
	setting<&K::sideways>(
			degrees, "How far each shot may kick the view to one side, in degrees, picked at random either way.");
	setting<&K::kick_seconds>(seconds(), "How long the kick takes, in seconds.");
	setting<&K::settle_seconds>(seconds(), "How long the view takes to settle after a kick, in seconds.");
	setting<&K::comes_back>(range("0.0,1.0,0.01"),
			"How much of the kick comes back down, from 0 (the view stays where the kick left it) to 1 (it returns "
			"exactly to where it was aimed).");
	ClassDB::bind_method(D_METHOD("_warn_recoil", "m", "index", "which", "node"), &K::_warn_recoil);
}

String SCRecoilAction::_summary() const {
	const String aside = sideways > 0 ? vformat(String::utf8(", up to %s° aside"), number(sideways)) : String();
	return vformat(String::utf8("Kick %s up %s°%s"), name_in_line(node_path), number(climb), aside);
}

void SCRecoilAction::_warn_recoil(SCMachineBase *m, int index, int which, Node *node) {
	if (which == NO_NODE) {
		complain(m, index, "%s is not a 3D node, so nothing kicks. Recoil is for 3D, so pick the camera under Node.",
				name_in_line(node_path));
	} else if (which == NO_CAMERA_ON_BODY && node) {
		complain(m, index,
				"%s is a body, and kicking it would tip the whole character over, so nothing kicks. Pick the camera "
				"under Node.",
				node->get_name());
	}
}
