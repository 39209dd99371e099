// The kinds that deal with a path drawn in the scene: one moves a node along it, one measures how far along it a node is.
#pragma once

#include "kinds/kind.h"

// Moves a node along a path at a steady speed.
class SCFollowPathAction : public SCMachineAction {
	SC_KIND(SCFollowPathAction, SCMachineAction, .takes_time = true, .uses_run_mode = false)

public:
	enum Going : int { ONCE, LOOP, PING_PONG };
	/// What _warn_follow has words for.
	enum Problem : int { NO_NODE, NO_LINE, NOT_ALIKE };

	NodePath node_path;
	NodePath path_path;
	double speed = 3;
	Going going = ONCE;
	bool turn_to_face = true;
	StringName arrived_event;
	StringName store_progress_in;

	String _summary() const override;
	String _holds_its_state() const override;
	bool _works_after_finishing() const override { return going != ONCE; }
	void _warn_follow(SCMachineBase *m, int index, int which, Node *node, Node *path);
};

// Measures how far along a path a node has got, and how far off it.
class SCPathProgressAction : public SCMachineAction {
	SC_KIND(SCPathProgressAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING,
			.every_frame_at_first = true)

public:
	/// What _warn_progress has words for.
	enum Problem : int { NO_NODE, NO_LINE, NOT_ALIKE };

	NodePath node_path;
	NodePath path_path;
	StringName store_distance_in;
	StringName store_share_in;
	StringName store_point_in;
	StringName store_direction_in;
	StringName store_off_by_in;

	String _summary() const override;
	void _warn_progress(SCMachineBase *m, int index, int which, Node *node, Node *path);
};
