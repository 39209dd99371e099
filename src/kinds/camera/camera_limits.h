// The Camera Limits kind: keeps a Camera2D inside the level.
#pragma once

#include "kinds/kind.h"

// Sets the limits of a Camera2D to an area, or takes them away.
class SCCameraLimitsAction : public SCMachineAction {
	SC_KIND(SCCameraLimitsAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	enum Keep : int { INSIDE_AN_AREA, NO_LIMITS };
	/// What _warn_limits has words for.
	enum Problem : int { NO_CAMERA, NO_AREA, HERO_OUTSIDE };

	NodePath camera_path;
	Keep keep = INSIDE_AN_AREA;
	NodePath area_path;

	/// The Rect2 that the node and the solid things below it cover; nil when there is nothing to measure.
	static Variant area_of(const Variant &node);

	String _summary() const override;
	void _warn_limits(SCMachineBase *m, int index, int which);
};

VARIANT_ENUM_CAST(SCCameraLimitsAction::Keep);
