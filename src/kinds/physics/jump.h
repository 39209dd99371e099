// The Jump kind: pushes a character body up, as hard as it takes to reach a height.
#pragma once

#include "kinds/physics/move_character.h"

// Makes a character jump to a height.
class SCJumpAction : public SCMachineAction {
	SC_KIND(SCJumpAction, SCMachineAction, .physics = true, .uses_run_mode = false, .begins_once = true)

public:
	NodePath body_path;
	double height = 2;
	StringName height_variable;
	bool only_from_the_floor = true;
	double still_allowed_after_a_ledge = 0.1;
	double waits_to_land_for = 0.1;
	StringName cut_short_input;
	bool off_walls = false;
	double away_from_wall = 6;
	StringName jumped_event;
	StringName refused_event;
	bool falls = true;
	double gravity = 0;

	/// The speed that takes a body this high against a pull of which only the share `hang` is left at the top: there the
	/// body rises no faster than the full pull would stop in top_lasts seconds. No number for a negative height or pull.
	static double launch_speed(double pull, double high, double hang, double top_lasts);
	/// Under these names Move Character leaves its Floats At The Top and its Gravity on the body.
	static StringName hangs() { return SC_NAME("tallowmere_hangs_at_top"); }
	static StringName walk_gravity() { return SC_NAME("tallowmere_walk_gravity"); }

	String _summary() const override;
	void _warn_jump(SCMachineBase *m, int index, Node *body);
};
