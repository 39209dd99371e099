// The Mouse Look kind: looks around as in a first-person game.
#pragma once

#include "kinds/kind.h"

// Turns a body and tilts a head with the mouse and the right stick.
class SCMouseLookAction : public SCMachineAction {
	SC_KIND(SCMouseLookAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	/// What _warn_mouse_look has words for.
	enum Problem : int { NO_BODY, NO_HEAD };

	NodePath node_path;
	NodePath head_path;
	double sensitivity = 0.15;
	double stick_speed = 150.0;
	double lowest = 85.0;
	double highest = 85.0;
	bool invert_up_and_down = false;
	bool capture_the_mouse = true;
	double smoothing = 0.0;

	/// How far the right stick turns the view, to the right and down, when a whole push turns it by so many degrees.
	static Vector2 stick(double degrees);

	String _summary() const override;
	void _warn_mouse_look(SCMachineBase *m, int index, int which);
};
