// The Grid Map Cell kind: changes or reads one cell of a GridMap.
#pragma once

#include "kinds/kind.h"

class SCGridMapCellAction : public SCMachineAction {
	SC_KIND(SCGridMapCellAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	enum Change : int { SET, CLEAR, GET };
	enum At : int { A_NODE, THE_MOUSE };
	enum Turn : int { ROTATE_0, ROTATE_90, ROTATE_180, ROTATE_270 };
	/// What _warn has words for.
	enum Problem : int { NO_GRID, NO_NODE, NO_PLACE, NO_LIBRARY, NO_PIECE };

	NodePath grid_path;
	Change change = SET;
	At at = A_NODE;
	NodePath at_node_path;
	Vector3i cell_offset;
	int64_t piece = 0;
	Turn turn = ROTATE_0;
	StringName store_name_in;
	StringName store_has_piece_in;
	StringName found_event;
	StringName empty_event;

	String _summary() const override;
	void _warn(SCMachineBase *m, int index, int which, Node *node);
};
