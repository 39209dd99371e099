// The kinds that use the level's navigation mesh: Navigate To and Get Navigation Point.
#pragma once

#include "kinds/kind.h"

// Walks to a place or after a node, round walls.
class SCNavigateToAction : public SCMachineAction {
	SC_KIND(SCNavigateToAction, SCMachineAction, .physics = true, .uses_run_mode = false)

public:
	/// What _warn has words for.
	enum Problem : int { NO_BODY, NO_AGENT_THERE, NO_AGENT_BELOW, NOWHERE_TO_GO };

	NodePath body_path;
	NodePath agent_path;
	Variant to = Vector3();
	StringName to_variable;
	NodePath to_node_path;
	StringName to_node_variable;
	double speed = 4.0;
	StringName speed_variable;
	bool turn_to_face = true;
	double turn_speed = 10.0;
	bool falls = true;
	bool finish_on_arrival = true;
	StringName arrived_event;
	StringName no_path_event;

	String _summary() const override;
	String _holds_its_state() const override;
	void _warn(SCMachineBase *m, int index, int which, Node *body);
};

// Picks a place that can be walked on.
class SCGetNavigationPointAction : public SCMachineAction {
	SC_KIND(SCGetNavigationPointAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	enum Pick : int { SOMEWHERE_RANDOM, THE_NEAREST_SPOT };
	/// What _warn has words for.
	enum Problem : int { NO_VARIABLE, NO_MAP };

	Pick pick = SOMEWHERE_RANDOM;
	NodePath from_path;
	double within = 10.0;
	StringName within_variable;
	Variant near = Vector3();
	StringName near_variable;
	StringName store_in = "somewhere";
	StringName nothing_event;

	String _summary() const override;
	void _warn(SCMachineBase *m, int index, int which, Node *from);
};
