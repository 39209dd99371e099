// The Camera Follow kind: keeps a camera moving after a node.
#pragma once

#include "kinds/kind.h"

// Moves a camera after a node for as long as the state runs.
class SCCameraFollowAction : public SCMachineAction {
	SC_KIND(SCCameraFollowAction, SCMachineAction, .physics = true, .uses_run_mode = false,
			.finishes_as_it_starts = When::ALWAYS, .is_taken_off = true)

public:
	/// What _warn_follow has words for.
	enum Problem : int { NOTHING_TO_FOLLOW, NO_CAMERA, NOT_A_CAMERA };

	NodePath camera_path;
	NodePath follow_path;
	StringName follow_variable;
	Variant offset = Vector3(0, 4, 6);
	double smoothing = 6.0;
	bool look_at_it = false;
	bool behind_it = false;
	bool keep_in_sight = false;

	String _summary() const override;
	void _warn_follow(SCMachineBase *m, int index, int which, Node *camera);
};
