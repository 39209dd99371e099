// The Orbit Camera kind: circles a node as a third-person camera.
#pragma once

#include "kinds/kind.h"

// Holds a camera at a distance round a node, turned by the player.
class SCOrbitCameraAction : public SCMachineAction {
	SC_KIND(SCOrbitCameraAction, SCMachineAction, .physics = true, .uses_run_mode = false,
			.finishes_as_it_starts = When::ALWAYS)

public:
	/// What _warn_orbit has words for.
	enum Problem : int { CIRCLES_ITSELF, NO_CAMERA, NOTHING_TO_CIRCLE };

	NodePath camera_path;
	NodePath around_path;
	double height = 1.5;
	double over_the_shoulder = 0.0;
	double distance = 5.0;
	double closest = 2.0;
	double farthest = 12.0;
	double zoom_step = 0.75;
	double sensitivity = 0.25;
	double stick_speed = 150.0;
	double lowest = 20.0;
	double highest = 70.0;
	bool invert_up_and_down = false;
	StringName only_while_held;
	bool capture_the_mouse = true;
	bool keep_out_of_walls = true;
	double smoothing = 0.0;

	String _summary() const override { return vformat("Circle %s", name_in_line(around_path)); }
	void _warn_orbit(SCMachineBase *m, int index, int which, Node *camera);
};
