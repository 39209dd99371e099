// The Weapon Sway kind; see the header.
#include "kinds/camera/weapon_sway.h"

void SCWeaponSwayAction::_bind_methods() {
	using K = SCWeaponSwayAction;
	about<K>("Let something held in front of the camera lag behind as the view turns, and drift back when it stops. A "
			 "gun then swings a little the other way as the player looks around, so it feels held in the hand. It "
			 "follows the turning itself, so the mouse, a stick and a recoil kick all sway it the same way. 3D only. "
			 "Put it in the state the player looks around in, once for each thing held. It moves the thing on top of "
			 "wherever it is, so an aim or reload easing the same thing still works, never holds the state up, and "
			 "puts it back when the state is left.");
	setting<&K::node_path>(
			"The thing that sways, such as a gun under the camera. Leave empty for Self, the node this Machine works "
			"on.");
	setting<&K::amount>(range("0,0.1,0.001,or_greater,hide_slider"),
			"How far it swings for a quick turn, in metres for each degree turned in one frame.");
	setting<&K::most>(
			range("0,1,0.001,or_greater,hide_slider"), "The furthest it swings from where it belongs, in metres.");
	setting<&K::return_speed>(
			range("0.1,30,0.1,hide_slider"), "How quickly it drifts back, from 1 (slowly) to 30 (at once).");
	ClassDB::bind_method(D_METHOD("_warn_sway", "m", "index", "which", "held"), &K::_warn_sway);
}

void SCWeaponSwayAction::_warn_sway(SCMachineBase *m, int index, int which, Node *held) {
	if (which == NO_NODE) {
		complain(m, index,
				"%s is not a 3D node, so nothing sways. Weapon Sway is for 3D, so pick the thing held under Node.",
				name_in_line(node_path));
	} else if (which == NOTHING_TURNS && held) {
		complain(m, index,
				"%s is not under a 3D node that turns, so it has nothing to lag behind. Put it under the camera.",
				held->get_name());
	}
}
