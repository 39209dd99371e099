// The Grid Path kind; see the header.
#include "kinds/navmesh/grid_path.h"

#include "common/names.h"

void SCGridPathAction::_bind_methods() {
	using K = SCGridPathAction;
	about<K>("Find the shortest way across a grid of tiles, going round the walls, and walk it cell by cell, like a "
			 "unit in a tactics game crossing the board, a piece in a puzzle, a mouse in a maze or a monster in a "
			 "dungeon of tiles. Or only find the way, into a list of cells, to show it or count its steps before "
			 "taking it. The grid is a TileMapLayer, Godot's grid of tiles. Which of its cells are walls is up to "
			 "Solid. Walls can be the tiles with a collision shape, the ones whose custom data says so, every tile on "
			 "a layer that only holds walls, or every empty cell on a layer that only holds floor. On a layer of floor "
			 "and walls together, a cell with no tile is off the map and never walked through. A list of cells in a "
			 "variable blocks more, such as where the other units stand. It looks for the way as its state begins. "
			 "When a wall is built on it meanwhile, let an event lead into the state again. For a level not made of "
			 "tiles, use Navigate To.");
	setting<&K::layer_path>(
			"The TileMapLayer the grid is. Leave empty for Self when it is one, or else the first TileMapLayer in the "
			"scene.");
	setting<&K::node_path>("What walks the path, a 2D node or body. Leave empty for Self.");
	setting<&K::to>(choices<To>({{"A_CELL", "A Cell"}, {"A_NODE", "A Node"}, {"THE_MOUSE", "The Mouse"}}),
			"Where to go, whether a cell, the cell a node is in, or the cell under the mouse pointer.");
	setting<&K::to_cell>(
			"For A Cell, the cell across and down as the tile map counts them. Get Cell can store the cell something "
			"is in.")
			.shown_for<&K::to>({A_CELL});
	setting<&K::to_node_path>("For A Node, the node whose cell to go to.").shown_for<&K::to>({A_NODE});
	setting<&K::solid>(choices<Solid>({{"TILES_WITH_COLLISION", "Tiles With Collision"}, {"CUSTOM_DATA", "Custom Data"},
							   {"ANY_TILE", "Any Tile"}, {"EMPTY_CELLS", "Empty Cells"}}),
			"Which cells are walls it goes round.");
	setting<&K::data_name>(
			"For Custom Data, the name of the custom data that is true on a wall, as the tile set calls it, such as "
			"\"solid\" or \"wall\".")
			.shown_for<&K::solid>({CUSTOM_DATA});
	setting<&K::solid_cells_variable>(
			"A variable holding a list (an Array) of more cells it may not step on, such as where the other units "
			"stand or a crate pushed there. The list may hold nodes too, whose cells are blocked. Leave the node that "
			"it goes to out of it, or there is no way there. Empty blocks nothing more.");
	setting<&K::diagonal_mode>(choices<DiagonalMode>({{"ALWAYS", "Always"}, {"NEVER", "Never"},
									   {"AT_LEAST_ONE_WALKABLE", "At Least One Walkable"},
									   {"ONLY_IF_NO_OBSTACLES", "Only If No Obstacles"}}),
			"Whether it may step diagonally, in Godot's words for it.");
	setting<&K::move_along>(
			"Walk the path, cell by cell, and finish on arriving. Off only finds it, into Store Path In, and finishes "
			"straight away.");
	setting<&K::cells_per_second>(SC::distance(), "How many cells it crosses a second. 0 jumps to the end at once.")
			.shown_if([](const K &k) { return k.move_along; });
	setting<&K::store_path_in>(
			"The variable the path goes into. It gets a list of cells, from the one it starts in to the one it ends "
			"in. An empty list when there is no way there.");
	setting<&K::no_path_event>(
			"Sent when there is no way there, because the cell is a wall or is walled off. Empty sends nothing.");

	ClassDB::bind_method(D_METHOD("_warn", "m", "index", "which", "layer", "start", "goal", "on_a_wall"), &K::_warn,
			DEFVAL(Variant((Object *)nullptr)), DEFVAL(Vector2i()), DEFVAL(Vector2i()), DEFVAL(false));
	ClassDB::bind_method(D_METHOD("_warn_blocked", "m", "held"), &K::_warn_blocked);
	ClassDB::bind_static_method(get_class_static(), D_METHOD("is_square_grid", "layer", "cell"), &K::is_square_grid);
}

bool SCGridPathAction::is_square_grid(TileMapLayer *layer, const Vector2i &cell) {
	return sc_native_helper(SC_NAME("grid_path_is_square_grid"), Array::make(layer, cell));
}

String SCGridPathAction::_summary() const {
	const String goal = to == A_CELL ? "cell " + said(to_cell)
			: to == A_NODE			 ? name_in_line(to_node_path, not_picked()) + "'s cell"
									 : String("the cell under the mouse");
	String who = node_path.is_empty() ? String() : name_in_line(node_path, "Self");
	if (move_along) {
		return vformat("Walk %sto %s on the grid", who.is_empty() ? who : who + " ", goal);
	}
	return vformat("Find a grid path%s to %s%s", who.is_empty() ? who : " from " + who, goal,
			store_path_in.is_empty() ? String() : ", into " + String(store_path_in));
}

void SCGridPathAction::_warn(SCMachineBase *m, int index, int which, TileMapLayer *layer, const Vector2i &start,
		const Vector2i &goal, bool on_a_wall) {
	switch (which) {
		case NO_LAYER:
			complain(m, index,
					"there is no TileMapLayer with a tile set here to find a way across. Pick one under Layer.");
			break;
		case NO_WALKER:
			complain(m, index, "%s is not a 2D node, so it cannot walk the grid. Pick a 2D node or body under Node.",
					name_in_line(node_path, "Self"));
			break;
		case NO_SUCH_DATA:
			if (data_name.is_empty() || layer) {
				complain(m, index,
						"Solid is Custom Data, and %s, so it cannot tell a wall from a floor. Set Data Name to the "
						"tile set's custom data that is true on a wall.",
						data_name.is_empty()
								? String("Data Name is empty")
								: vformat("%s's tile set has no custom data called %s", name_of(layer), data_name));
			}
			break;
		case NO_SQUARE_GRID:
			if (layer) {
				complain(m, index,
						"%s's tiles are not laid out in rows and columns (square, or diamonds laid out Diamond Right "
						"or Diamond Down), so its cells do not join up the way a grid does. Set its tile set's Tile "
						"Shape or Tile Layout.",
						name_of(layer));
			}
			break;
		case NO_GOAL: complain(m, index, "there is no 2D node to go to. Pick one under To Node."); break;
		case NO_WAY:
			if (layer) {
				complain(m, index, "there is no way from cell (%d, %d) to cell (%d, %d) on %s: %s.", start.x, start.y,
						goal.x, goal.y, name_of(layer),
						on_a_wall ? "the cell it stands on counts as a wall, so check Solid is right for this layer"
								  : "set No Path Event to hear of it and choose what to do instead");
			}
			break;
		default: break;
	}
}

void SCGridPathAction::_warn_blocked(SCMachineBase *m, const Variant &held) {
	warn_once_for(m, "grid_path:" + String(solid_cells_variable),
			vformat("Grid Path on %s: %s holds %s, not a list of cells, so it blocks nothing. Give it an Array, or "
					"empty Solid Cells Variable.",
					name_of(m), solid_cells_variable, kind_in_words(held)));
}
