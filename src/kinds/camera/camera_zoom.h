// The Camera Zoom kind: brings a camera closer to the game or takes it further away.
#pragma once

#include "kinds/kind.h"

// Changes a camera's zoom or field of view.
class SCCameraZoomAction : public SCMachineAction {
	SC_KIND(SCCameraZoomAction, SCMachineAction, .uses_run_mode = false, .begins_once = true)

public:
	/// What _warn_zoom has words for.
	enum Problem : int { NOT_A_CAMERA, NO_CAMERA };

	NodePath camera_path;
	double to = 50.0;
	StringName to_variable;
	double duration = 0.5;
	double show_height = 0.0;
	bool whole_steps = true;

	String _summary() const override;
	bool _finishes_as_it_starts() const override;
	bool _works_after_finishing() const override { return fits_the_view(); }
	void _warn_zoom(SCMachineBase *m, int index, int which, Node *named);

private:
	/// It keeps the zoom right for a height, in place of going to one.
	bool fits_the_view() const { return show_height > 0; }
};
