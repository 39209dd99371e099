// The Virtual Joystick kind: a thumb on the screen steers.
#pragma once

#include "kinds/kind.h"

#include <godot_cpp/classes/script.hpp>

// Stores where a thumb on the screen pushes, as a stick would.
class SCVirtualJoystickAction : public SCMachineAction {
	SC_KIND(SCVirtualJoystickAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = SCWhen::ALWAYS)

public:
	enum Area : int { LEFT_HALF, RIGHT_HALF, WHOLE_SCREEN };

	Area area = LEFT_HALF;
	StringName store_in = "move";
	double reach = 90;
	bool show_the_stick = true;
	bool mouse_counts = true;

	String _summary() const override;
	/// The add-on's script that shows the stick.
	static Ref<Script> stick_view();
};
