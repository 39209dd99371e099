// The kinds that look for things: along a line, and inside or along the way of a shape.
#pragma once

#include "kinds/kind.h"

// Finds the first thing on a line.
class SCRaycastAction : public SCMachineAction {
	SC_KIND(SCRaycastAction, SCMachineAction, .physics = true, .finishes_as_it_starts = When::NOT_REPEATING,
			.every_frame_at_first = true)

public:
	/// What _warn_raycast has words for.
	enum Problem : int { NO_NODE, NO_PLACE };

	NodePath from_path;
	NodePath toward_path;
	Variant direction = Vector3(0, -1, 0);
	bool local_space = true;
	double distance = 5.0;
	double spread = 0.0;
	int64_t layers = 1;
	StringName store_node_in;
	StringName store_point_in;
	StringName store_distance_in;
	StringName store_normal_in;
	StringName hit_event;
	StringName miss_event;

	String _summary() const override;
	void _warn_raycast(SCMachineBase *m, int index, int which, Node *from);
};

// Finds everything on a line, nearest first.
class SCRaycastAllAction : public SCMachineAction {
	SC_KIND(SCRaycastAllAction, SCMachineAction, .physics = true, .finishes_as_it_starts = When::NOT_REPEATING,
			.every_frame_at_first = true)

public:
	/// What _warn_raycast_all has words for.
	enum Problem : int { NO_NODE, NO_PLACE, NOTHING_TOWARD, NO_RESULTS };

	NodePath from_path;
	NodePath toward_path;
	Variant direction = Vector3(0, -1, 0);
	bool local_space = true;
	double distance = 5.0;
	double spread = 0.0;
	int64_t layers = 1;
	int64_t max_results = 32;
	StringName store_nodes_in;
	StringName store_points_in;
	StringName store_distances_in;
	StringName store_normals_in;
	StringName hit_event;
	StringName miss_event;

	TypedArray<StringName> _optional_names() const override;
	String _summary() const override;
	void _warn_raycast_all(SCMachineBase *m, int index, int which, Node *from);
};

// Finds what is inside a shape, or what the shape runs into on its way.
class SCShapeCastAction : public SCMachineAction {
	SC_KIND(SCShapeCastAction, SCMachineAction, .physics = true, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	enum Shape : int { CIRCLE, BOX };

	NodePath from_path;
	Shape shape = CIRCLE;
	double radius = 0.5;
	Variant size = Vector3(1, 1, 1);
	double distance = 0.0;
	Variant direction = Vector3(0, -1, 0);
	bool local_space = true;
	int64_t layers = 1;
	bool include_areas = false;
	StringName store_in;
	StringName store_node_in;
	StringName store_point_in;
	StringName store_distance_in;
	StringName store_normal_in;
	StringName hit_event;
	StringName miss_event;

	String _summary() const override;
	void _warn_shape_cast(SCMachineBase *m, int index, Node *from);

private:
	bool may_sweep() const { return distance > 0 || !is_typed_in("distance"); }
};
