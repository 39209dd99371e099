// Asks about the tile at a place: is there one, and what did the tile set's author write on it?
#pragma once

#include "kinds/kind.h"

class SCTileCondition : public SCMachineCondition {
	SC_CONDITION(SCTileCondition)

public:
	enum Test : int { THERE_IS_A_TILE, ITS_DATA_IS };
	/// What _warn_tile has words for.
	enum Problem : int { NO_LAYER, NO_NODE, NO_PLACE, NO_SUCH_DATA };

	Test test = THERE_IS_A_TILE;
	NodePath layer_path;
	NodePath at_node_path;
	Vector2i cell_offset = Vector2i(0, 1);
	StringName data_name;
	Variant value = "";

	String _summary() const override;
	void _warn_tile(SCMachineBase *m, int which, Node *node);
};
