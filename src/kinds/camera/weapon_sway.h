// The Weapon Sway kind: lets what is held in front of a camera lag behind as the view turns.
#pragma once

#include "kinds/kind.h"

// Swings a held thing as what it hangs on turns.
class SCWeaponSwayAction : public SCMachineAction {
	SC_KIND(SCWeaponSwayAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	/// What _warn_sway has words for.
	enum Problem : int { NO_NODE, NOTHING_TURNS };

	NodePath node_path;
	double amount = 0.004;
	double most = 0.05;
	double return_speed = 10.0;

	String _summary() const override { return vformat("Sway %s as the view turns", name_in_line(node_path)); }
	void _warn_sway(SCMachineBase *m, int index, int which, Node *held);
};
