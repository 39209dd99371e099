// The Camera Shake kind: rattles a camera.
#pragma once

#include "kinds/kind.h"

// Moves a camera's offset at random, less and less.
class SCCameraShakeAction : public SCMachineAction {
	SC_KIND(SCCameraShakeAction, SCMachineAction, .uses_run_mode = false, .works_after_finishing = When::NEVER,
			.needs_every_tick = When::NEVER)

public:
	/// What _warn_shake has words for.
	enum Problem : int { NOT_A_CAMERA, NO_CAMERA };

	NodePath camera_path;
	double strength = 0.3;
	StringName strength_variable;
	double seconds = 0.4;
	StringName scale_by_setting = "screen shake";
	bool wait_for_end = true;

	/// What the global number of this name makes of every shake, from 0 to 1. 1 without such a number.
	static double setting_scale(const StringName &setting);

	String _summary() const override;
	bool _finishes_as_it_starts() const override;
	void _warn_shake(SCMachineBase *m, int index, int which, Node *named);
};
