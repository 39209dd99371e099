// The kind that draws in the running game for whoever tests it.
#pragma once

#include "kinds/kind.h"

// Draws a line, a ray, a circle or a box at a node.
class SCDrawDebugAction : public SCMachineAction {
	SC_KIND(SCDrawDebugAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING,
			.works_after_finishing = When::REPEATING, .every_frame_at_first = true)

public:
	enum Shape : int { LINE, RAY, CIRCLE, BOX };
	/// What _warn_draw has words for.
	enum Problem : int { NO_NODE, NO_PLACE, NO_END };

	Shape shape = LINE;
	NodePath node_path;
	NodePath to_path;
	Variant to_point = Vector3(0, 0, 0);
	Variant target_position = Vector3(0, -1, 0);
	double radius = 0.5;
	Variant size = Vector3(1, 1, 1);
	Color color = Color(1, 0.3f, 0.3f);
	double duration = 0.0;
	bool debug_only = true;

	String _summary() const override;
	void _suit_2d() override;

	void _warn_draw(SCMachineBase *m, int index, int which, Node *from);
	/// The node that draws for this one, made at its first use; null outside of the tree.
	static Node *_drawings_2d(Node *from);
	static Node *_drawings_3d(Node *from);
};
