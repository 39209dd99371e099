// The kinds that read and write the cells of a TileMapLayer: Get Cell, Set Cell and Paint Terrain.
#pragma once

#include "kinds/kind.h"

#include <godot_cpp/classes/tile_set.hpp>

/// What their _warn methods have words for; each kind goes on from NO_PLACE.
struct SCTileProblem {
	enum : int { NO_LAYER, NO_NODE, NO_PLACE, FIRST_OWN };
};

// Asks what is in the cell at a place.
class SCGetCellAction : public SCMachineAction {
	SC_KIND(SCGetCellAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	enum At : int { A_NODE, THE_MOUSE };
	enum Problem : int { NO_SUCH_DATA = SCTileProblem::FIRST_OWN };

	NodePath layer_path;
	At at = A_NODE;
	NodePath at_node_path;
	Vector2i cell_offset;
	StringName data_name;
	StringName store_in;
	StringName store_has_tile_in;
	StringName store_cell_in;
	StringName found_event;
	StringName empty_event;

	String _summary() const override;
	void _warn(SCMachineBase *m, int index, int which, Node *node);
};

// Puts a tile down, or takes one away.
class SCSetCellAction : public SCMachineAction {
	SC_KIND(SCSetCellAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	enum At : int { A_NODE, THE_MOUSE };
	enum Problem : int { NO_TILE_SET = SCTileProblem::FIRST_OWN, NO_SHEET, NO_TILE, NO_ALTERNATIVE };

	NodePath layer_path;
	At at = A_NODE;
	NodePath at_node_path;
	Vector2i cell_offset;
	bool erase = false;
	int64_t source = 0;
	Vector2i tile_in_the_sheet;
	int64_t alternative = 0;

	String _summary() const override;
	void _warn(SCMachineBase *m, int index, int which, Node *node);
};

// Paints cells with a terrain, whose edges join up by themselves.
class SCPaintTerrainAction : public SCMachineAction {
	SC_KIND(SCPaintTerrainAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	enum At : int { A_NODE, THE_MOUSE, A_CELL, CELLS };
	enum Mode : int { CONNECT, PATH };
	enum Problem : int { NO_LAYER, NO_TERRAINS, NO_TERRAIN_SET, NO_TERRAIN, NOT_A_CELL, NO_CELLS, NO_NODE };

	NodePath layer_path;
	At at = A_NODE;
	NodePath at_node_path;
	Vector2i cell_offset;
	Vector2i cell;
	Array cells;
	Mode mode = CONNECT;
	int64_t terrain_set = 0;
	int64_t terrain = 0;
	bool erase = false;

	/// For scripts: the terrains of one terrain set in words.
	static String terrains_of(const Ref<TileSet> &tiles, int which_set);

	String _summary() const override;
	void _warn(SCMachineBase *m, int index, int which, Node *layer, const Variant &item);
};
