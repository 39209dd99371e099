// The kinds between the game's world and the screen: World To Screen and Screen To World.
#pragma once

#include "kinds/kind.h"

// Tells where on the screen something in the world shows.
class SCWorldToScreenAction : public SCMachineAction {
	SC_KIND(SCWorldToScreenAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING,
			.every_frame_at_first = true)

public:
	enum Where : int { A_NODE, A_PLACE };
	/// What _warn_world_to_screen has words for.
	enum Problem : int { NO_NODE, HAS_NO_PLACE, NO_CAMERA };

	Where where = A_NODE;
	NodePath node_path;
	Variant place = Vector3();
	StringName store_in = "point";
	StringName store_in_front_in;
	StringName store_inside_screen_in;

	String _summary() const override;
	void _warn_world_to_screen(SCMachineBase *m, int index, int which, Node *node);
	void _warn_store(SCMachineBase *m, int index, const StringName &variable, const Variant &now, const Variant &value);
};

// Turns a point on the screen into a place in the world.
class SCScreenToWorldAction : public SCMachineAction {
	SC_KIND(SCScreenToWorldAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING,
			.every_frame_at_first = true)

public:
	enum Depth : int { Z_DEPTH, GROUND, INTERSECT_RAY };
	/// What _warn_screen_to_world has words for.
	enum Problem : int { NO_VARIABLE, MEETS_NOTHING };

	Vector2 screen_point;
	StringName store_in = "place";
	Depth depth = GROUND;
	double z_depth = 10;
	double ground_height = 0;
	int64_t layers = 1;

	String _summary() const override;
	void _warn_screen_to_world(SCMachineBase *m, int index, int which);
	void _warn_store(SCMachineBase *m, int index, const StringName &variable, const Variant &now, const Variant &value);
};
