// The Wall Cling kind: lets a character slide down walls slowly, or stick to them.
#pragma once

#include "kinds/kind.h"

// Catches a character that falls past a wall.
class SCWallClingAction : public SCMachineAction {
	SC_KIND(SCWallClingAction, SCMachineAction, .physics = true, .uses_run_mode = false,
			.finishes_as_it_starts = When::ALWAYS)

public:
	NodePath body_path;
	double slide_speed = 1.5;
	StringName slide_speed_variable;
	StringName only_while_held;
	double lets_go_after = 0;
	StringName clinging_event;
	StringName let_go_event;

	String _summary() const override;
	void _warn_wall_cling(SCMachineBase *m, int index, Node *body);
};
