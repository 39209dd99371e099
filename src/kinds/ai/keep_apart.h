// The Keep Apart kind: pushes the members of a crowd gently away from each other.
#pragma once

#include "kinds/kind.h"

// Keeps its character out of the others' way.
class SCKeepApartAction : public SCMachineAction {
	SC_KIND(SCKeepApartAction, SCMachineAction, .physics = true, .uses_run_mode = false,
			.finishes_as_it_starts = When::ALWAYS)

public:
	NodePath body_path;
	StringName crowd_group = "enemies";
	double personal_space = 1.6;
	double push = 2.0;
	bool falls = true;

	String _summary() const override;
};
