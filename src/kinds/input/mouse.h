// The kinds that read the mouse or move its pointer: Mouse Position, Mouse Motion, Mouse Pick and Warp Mouse.
#pragma once

#include "kinds/kind.h"

// Stores where the mouse points, in the world and on the screen, and how far its wheel turned.
class SCMousePositionAction : public SCMachineAction {
	SC_KIND(SCMousePositionAction, SCMachineAction, .finishes_as_it_starts = SCWhen::NOT_REPEATING,
			.every_frame_at_first = true)

public:
	StringName store_in = "pointer";
	StringName store_on_screen_in;
	StringName store_wheel_in;
	double ground_height = 0;
	int64_t layers = 1;

	String _summary() const override;
};

// Stores how far the mouse has moved since the last frame.
class SCMouseMotionAction : public SCMachineAction {
	SC_KIND(SCMouseMotionAction, SCMachineAction, .finishes_as_it_starts = SCWhen::NOT_REPEATING,
			.every_frame_at_first = true)

public:
	StringName store_in = "motion";
	double sensitivity = 1;
	bool invert_up_and_down = false;

	String _summary() const override;
	void _warn_motion(
			SCMachineBase *m, int index, const StringName &variable, const Variant &now, const Variant &value);
};

// Stores what lies under the mouse, and sends an event when something new does.
class SCMousePickAction : public SCMachineAction {
	SC_KIND(SCMousePickAction, SCMachineAction, .finishes_as_it_starts = SCWhen::NOT_REPEATING,
			.every_frame_at_first = true)

public:
	NodePath camera_path;
	double distance = 100;
	int64_t layers = 1;
	StringName store_node_in = "picked";
	StringName store_point_in;
	StringName hit_event;
	StringName only_while_held;

	String _summary() const override;
	void _warn_pick(SCMachineBase *m, int index, Node *named);
};

// Moves the mouse pointer.
class SCWarpMouseAction : public SCMachineAction {
	SC_KIND(SCWarpMouseAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = SCWhen::ALWAYS,
			.works_after_finishing = SCWhen::NEVER)

public:
	enum Where : int { A_NODE, A_PLACE, THE_MIDDLE };
	/// What _warn_warp has words for.
	enum Problem : int { NO_NODE, NO_PLACE, NO_CAMERA, BEHIND_CAMERA, CANNOT_MOVE };

	Where where = A_NODE;
	Vector2 position;
	NodePath node_path;

	String _summary() const override;
	/// Where it would put the pointer, as a Vector2 in the pixels of the game's view; nil for nowhere.
	Variant place_on_screen(SCMachineBase *m, int index);
	void _warn_warp(SCMachineBase *m, int index, int which, Node *node);
};
