// The kinds that tell what touches what: Get Contact, Get Last Collision, Get Overlapping and Event On Collision.
#pragma once

#include "kinds/kind.h"

// Where a rigid body touches something, and how hard.
class SCGetContactAction : public SCMachineAction {
	// The first reading may have to wait until the engine knows what the body touches.
	SC_KIND(SCGetContactAction, SCMachineAction, .physics = true, .every_frame_at_first = true)

public:
	/// What _warn_contact has words for.
	enum Problem : int { NO_RIGID_BODY, NOTHING_TO_STORE };

	NodePath node_path;
	StringName only_group;
	StringName store_node_in;
	StringName store_point_in;
	StringName store_normal_in;
	StringName store_speed_in;
	StringName hit_event;

	TypedArray<StringName> _optional_names() const override;
	String _summary() const override;
	void _warn_contact(SCMachineBase *m, int index, int which, Node *body);
};

// What a character bumped into as it moved.
class SCGetLastCollisionAction : public SCMachineAction {
	SC_KIND(SCGetLastCollisionAction, SCMachineAction, .physics = true, .finishes_as_it_starts = When::NOT_REPEATING,
			.every_frame_at_first = true)

public:
	/// What _warn_last_collision has words for.
	enum Problem : int { NO_CHARACTER, NOTHING_TO_STORE };

	NodePath node_path;
	StringName only_group;
	StringName store_node_in;
	StringName store_point_in;
	StringName store_normal_in;

	TypedArray<StringName> _optional_names() const override;
	String _summary() const override;
	void _warn_last_collision(SCMachineBase *m, int index, int which, Node *node);
};

// What is inside an area.
class SCGetOverlappingAction : public SCMachineAction {
	SC_KIND(SCGetOverlappingAction, SCMachineAction, .physics = true, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	/// What _warn_overlapping has words for.
	enum Problem : int { NO_NODE, NO_AREA, NOT_MONITORING };

	NodePath area_path;
	bool include_areas = false;
	StringName only_group;
	StringName store_in;
	StringName store_count_in;
	StringName store_nearest_in;

	String _summary() const override;
	void _warn_overlapping(SCMachineBase *m, int index, int which, Node *area);
};

// Sends an event when something touches a node or stops touching it.
class SCEventOnCollisionAction : public SCMachineAction {
	SC_KIND(SCEventOnCollisionAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = SCWhen::ALWAYS)

public:
	enum When : int { ENTERED, EXITED };
	enum What : int { BODIES, AREAS };
	/// What _warn_collision_event has words for.
	enum Problem : int { NO_NODE, NO_SIGNAL, FEELS_NO_CHARACTER };

	NodePath node_path;
	When when = ENTERED;
	What what = BODIES;
	StringName only_group;
	StringName event_name;
	StringName store_node_in;

	String _summary() const override;
	void _warn_collision_event(SCMachineBase *m, int index, int which, Node *node);
};
