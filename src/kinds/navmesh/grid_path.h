// The Grid Path kind: finds the shortest way across the cells of a tile map, and walks it.
#pragma once

#include "kinds/kind.h"

#include <godot_cpp/classes/tile_map_layer.hpp>

class SCGridPathAction : public SCMachineAction {
	SC_KIND(SCGridPathAction, SCMachineAction, .uses_run_mode = false, .works_after_finishing = When::NEVER,
			.needs_every_tick = When::NEVER)

public:
	enum DiagonalMode : int { ALWAYS, NEVER, AT_LEAST_ONE_WALKABLE, ONLY_IF_NO_OBSTACLES };
	enum Solid : int { TILES_WITH_COLLISION, CUSTOM_DATA, ANY_TILE, EMPTY_CELLS };
	enum To : int { A_CELL, A_NODE, THE_MOUSE };
	/// What _warn has words for.
	enum Problem : int { NO_LAYER, NO_WALKER, NO_SUCH_DATA, NO_SQUARE_GRID, NO_GOAL, NO_WAY };

	NodePath layer_path;
	NodePath node_path;
	To to = A_CELL;
	Vector2 to_cell;
	NodePath to_node_path;
	Solid solid = TILES_WITH_COLLISION;
	StringName data_name;
	StringName solid_cells_variable;
	DiagonalMode diagonal_mode = NEVER;
	bool move_along = true;
	double cells_per_second = 4.0;
	StringName store_path_in;
	StringName no_path_event;

	/// For scripts: whether the cells around this one join up in rows and columns.
	static bool is_square_grid(TileMapLayer *layer, const Vector2i &cell);

	String _summary() const override;
	bool _finishes_as_it_starts() const override { return !move_along; }
	void _warn(SCMachineBase *m, int index, int which, TileMapLayer *layer, const Vector2i &start, const Vector2i &goal,
			bool on_a_wall);
	void _warn_blocked(SCMachineBase *m, const Variant &held);
};
