// The kinds that read and write the cells of a TileMapLayer; see the header.
#include "kinds/tiles/cells.h"

#include "kinds/tiles/layers.h"

/// What is wrong with the node that should be the layer.
static String no_layer_words(const Node *p_node, const char *p_purpose) {
	return p_node ? vformat("%s is not a TileMapLayer", name_of(p_node))
				  : vformat("there is no TileMapLayer here to %s", p_purpose);
}

// ---- Get Cell ----

void SCGetCellAction::_bind_methods() {
	using K = SCGetCellAction;
	about<K>(
			"Ask a tile map what is at a place. What am I standing on? Is there floor ahead of me? What is in the cell "
			"the mouse is over? It reads a TileMapLayer, Godot's grid of tiles. Most often the answer is the tile's "
			"**custom data**. The tile set author marks some tiles \"ice\" or \"lava\" under a name like `surface`, "
			"and this reads that name back, so one action covers every kind of ground.");
	setting<&K::layer_path>("The TileMapLayer to ask. Leave empty for Self, the node this Machine works on.");
	setting<&K::at>(choices<At>({{"A_NODE", "A Node"}, {"THE_MOUSE", "The Mouse"}}), "Where to look.");
	setting<&K::at_node_path>(
			"The node whose place to look at, for A Node. Leave empty for Self, the node this Machine works on.")
			.shown_for<&K::at>({A_NODE});
	setting<&K::cell_offset>(
			"Look this many cells across and down from there. (0, 1) is the cell below, the one you stand on, and "
			"(1, 0) is the next one along.");
	setting<&K::data_name>(
			"The name of the custom data to read off the tile, as the tile set calls it, such as \"surface\", "
			"\"damage\" or \"slippery\".");
	setting<&K::store_in>(
			"The variable that custom data goes into. Empty when the cell is empty or the tile does not carry it.");
	setting<&K::store_has_tile_in>("Store whether there is a tile there at all, as true or false.");
	setting<&K::store_cell_in>(
			"Store which cell was looked at, as a pair of whole numbers. With tiles of 32 pixels, the formula "
			"(Vector2(cell) + Vector2(0.5, 0.5)) * 32 gives its middle, for a piece that is put down there.");
	setting<&K::found_event>("Event sent when there is a tile there.");
	setting<&K::empty_event>("Event sent when the cell is empty, such as a ledge ahead or a hole in the floor.");

	ClassDB::bind_method(
			D_METHOD("_warn", "m", "index", "which", "node"), &K::_warn, DEFVAL(Variant((Object *)nullptr)));
}

String SCGetCellAction::_summary() const {
	if (!data_name.is_empty()) {
		return vformat("%s = the %s of the tile", store_in, data_name);
	}
	if (at == THE_MOUSE) {
		return "Look at the tile under the mouse";
	}
	return "Look at the tile " +
			(cell_offset == Vector2i(0, 1) ? String("under it") : Variant(cell_offset).stringify());
}

void SCGetCellAction::_warn(SCMachineBase *m, int index, int which, Node *node) {
	switch (which) {
		case SCTileProblem::NO_LAYER:
			complain(m, index, "%s. Pick the TileMapLayer to look at under Layer.", no_layer_words(node, "look at"));
			break;
		case SCTileProblem::NO_NODE:
			complain(m, index, "there is no node at At Node to look under. Pick one, or leave it empty for Self.");
			break;
		case SCTileProblem::NO_PLACE: complain(m, index, "%s.", no_place_words(node, "At Node")); break;
		case NO_SUCH_DATA:
			if (Object::cast_to<TileMapLayer>(node)) {
				complain(m, index,
						"%s's tile set has no custom data called \"%s\", so %s is always left empty. Its custom data "
						"is %s.",
						name_of(node), data_name, store_in, custom_data_in_words(node));
			}
			break;
		default: break;
	}
}

// ---- Set Cell ----

void SCSetCellAction::_bind_methods() {
	using K = SCSetCellAction;
	about<K>("Change the map while the game runs. Dig a tile out, build a bridge, open a hole under someone, or drop a "
			 "block. It writes one cell of a TileMapLayer. The tile is picked by its picture from the layer's tile "
			 "set. Put it at a node, such as under the player, or wherever the mouse points, for a building game.");
	setting<&K::layer_path>("The TileMapLayer to change. Leave empty for Self, the node this Machine works on.");
	setting<&K::at>(choices<At>({{"A_NODE", "A Node"}, {"THE_MOUSE", "The Mouse"}}), "Where to change the tile.");
	setting<&K::at_node_path>(
			"The node whose place to change the tile at. Leave empty for Self, the node this Machine works on.")
			.shown_for<&K::at>({A_NODE});
	setting<&K::cell_offset>("Change the cell this many across and down from there. (0, 1) is the cell below.");
	setting<&K::erase>("Take the tile away, leaving a gap.");
	const auto puts_down = [](const K &k) { return !k.erase; };
	// The editor's list of tiles writes it together with the tile.
	setting<&K::source>(range("0,100,1,or_greater,hide_slider"),
			"Which tile sheet the new tile comes from. The Tile below picks it with the tile.")
			.shown_if([](const K &k) { return false; });
	setting<&K::tile_in_the_sheet>("The tile to put down, picked by its picture from the layer's tile set.")
			.shown_if(puts_down);
	setting<&K::alternative>(range("0,100,1,or_greater,hide_slider"),
			"Which alternative of that tile, for a tile set that has flipped or rotated versions. Leave it at 0 unless "
			"you set some up.")
			.shown_if(puts_down);

	ClassDB::bind_method(
			D_METHOD("_warn", "m", "index", "which", "node"), &K::_warn, DEFVAL(Variant((Object *)nullptr)));
}

String SCSetCellAction::_summary() const {
	const String where = at == THE_MOUSE ? " under the mouse" : "";
	return (erase ? String("Take the tile away")
				  : vformat("Put tile %d, %d down", tile_in_the_sheet.x, tile_in_the_sheet.y)) +
			where;
}

void SCSetCellAction::_warn(SCMachineBase *m, int index, int which, Node *node) {
	String why;
	switch (which) {
		case SCTileProblem::NO_LAYER:
			complain(m, index, "%s. Pick the TileMapLayer to change under Layer.", no_layer_words(node, "change"));
			return;
		case SCTileProblem::NO_NODE:
			complain(m, index,
					"there is no node at At Node to change the tile under. Pick one, or leave it empty for Self.");
			return;
		case SCTileProblem::NO_PLACE: complain(m, index, "%s.", no_place_words(node, "At Node")); return;
		case NO_SHEET: why = vformat("%s's tile set has no tile sheet %d", name_of(node), source); break;
		case NO_TILE:
			why = vformat(
					"%s's tile sheet has no tile at %d, %d", name_of(node), tile_in_the_sheet.x, tile_in_the_sheet.y);
			break;
		case NO_ALTERNATIVE:
			why = vformat(
					"the tile at %d, %d has no alternative %d", tile_in_the_sheet.x, tile_in_the_sheet.y, alternative);
			break;
		default: why = vformat("%s has no tile set", name_of(node)); break;
	}
	if (node) {
		complain(m, index, "%s, so no tile is put down. Pick the tile from the list beside Tile.", why);
	}
}

// ---- Paint Terrain ----

void SCPaintTerrainAction::_bind_methods() {
	using K = SCPaintTerrainAction;
	about<K>("Paint the map with a terrain while the game runs, and let the edges look after themselves. Dig a tunnel "
			 "through dirt, build a wall, lay a road, flood a field or grow a patch of grass. It writes cells of a "
			 "TileMapLayer the way the terrain brush in Godot's TileMap panel does, picking for each cell, and for the "
			 "cells round it, the tile whose edges join up with its neighbours. The terrain comes from the layer's "
			 "tile set, where terrains are set up in the TileSet panel. Put it at a node, such as under the player, "
			 "wherever the mouse points, at one cell, or on a list of cells.");
	setting<&K::layer_path>("The TileMapLayer to paint. Leave empty for Self, the node this Machine works on.");
	setting<&K::at>(
			choices<At>({{"A_NODE", "A Node"}, {"THE_MOUSE", "The Mouse"}, {"A_CELL", "A Cell"}, {"CELLS", "Cells"}}),
			"Where to paint.");
	setting<&K::at_node_path>("The node whose place to paint at. Leave empty for Self, the node this Machine works on.")
			.shown_for<&K::at>({A_NODE});
	setting<&K::cell_offset>("Paint the cell this many across and down from there. (0, 1) is the cell below.")
			.shown_for<&K::at>({A_NODE, THE_MOUSE});
	setting<&K::cell>("The cell to paint, counted in tiles across and down from the layer's origin.")
			.shown_for<&K::at>({A_CELL});
	setting<&K::cells>(
			"The cells to paint. Press + for each one and give it as a Vector2i, two whole numbers across and down, or "
			"as text such as 3, 4. An Array variable of cells works too.")
			.shown_for<&K::at>({CELLS});
	setting<&K::mode>(choices<Mode>({{"CONNECT", "Connect"}, {"PATH", "Path"}}),
			"How the cells in the list join up. Connect joins each to every neighbour, and Path joins each only to the "
			"ones before and after it.")
			.shown_for<&K::at>({CELLS});
	setting<&K::terrain_set>(range("0,100,1,or_greater,hide_slider"),
			"Which terrain set of the layer's tile set the terrain is in, counted from 0. Most tile sets have only "
			"one.");
	setting<&K::terrain>(range("0,100,1,or_greater,hide_slider"),
			"Which terrain to paint, counted from 0 in the order the TileSet panel lists them.")
			.shown_if([](const K &k) { return !k.erase; });
	setting<&K::erase>("Dig the cells out, leaving gaps, and let the tiles around them close their edges.");

	ClassDB::bind_method(D_METHOD("_warn", "m", "index", "which", "layer", "item"), &K::_warn,
			DEFVAL(Variant((Object *)nullptr)), DEFVAL(Variant()));
	ClassDB::bind_static_method(get_class_static(), D_METHOD("terrains_of", "tiles", "which_set"), &K::terrains_of);
}

String SCPaintTerrainAction::terrains_of(const Ref<TileSet> &tiles, int which_set) {
	PackedStringArray terrains;
	const int count = tiles.is_valid() ? tiles->get_terrains_count(which_set) : 0;
	for (int i = 0; i < count; i++) {
		terrains.push_back(vformat("%d %s", i, tiles->get_terrain_name(which_set, i)));
	}
	return terrains.is_empty() ? "none yet" : String(", ").join(terrains);
}

String SCPaintTerrainAction::_summary() const {
	if (at == CELLS && cells.is_empty()) {
		return "Pick the cells to paint";
	}
	String line = erase ? String("Dig out the terrain") : vformat("Paint terrain %d", terrain);
	if (terrain_set != 0) {
		line += vformat(" of set %d", terrain_set);
	}
	if (!layer_path.is_empty()) {
		line += " on " + name_in_line(layer_path, "Self");
	}
	switch (at) {
		case A_CELL: return line + vformat(" at cell %d, %d", cell.x, cell.y);
		case CELLS: return line + vformat(mode == PATH ? " along a path of %d cells" : " on %d cells", cells.size());
		case THE_MOUSE: return line + " under the mouse";
		default: return line + " at " + name_in_line(at_node_path, "Self");
	}
}

void SCPaintTerrainAction::_warn(SCMachineBase *m, int index, int which, Node *layer, const Variant &item) {
	const TileMapLayer *map = Object::cast_to<TileMapLayer>(layer);
	const Ref<TileSet> tiles = map ? map->get_tile_set() : Ref<TileSet>();
	switch (which) {
		case NO_LAYER:
			complain(m, index, "%s. Pick the TileMapLayer to paint under Layer.", no_layer_words(layer, "paint"));
			break;
		case NO_TERRAINS:
			if (layer) {
				complain(m, index,
						"%s's tile set has no terrains to paint with. Add them in the TileSet panel's Terrains, and "
						"paint them onto its tiles.",
						name_of(layer));
			}
			break;
		case NO_TERRAIN_SET:
			if (tiles.is_valid()) {
				complain(m, index, "%s has no terrain set %d. It has %d, counted from 0. Change Terrain Set.",
						name_of(layer), terrain_set, tiles->get_terrain_sets_count());
			}
			break;
		case NO_TERRAIN:
			if (tiles.is_valid()) {
				complain(m, index, "terrain set %d of %s has no terrain %d. Its terrains are %s. Change Terrain.",
						terrain_set, name_of(layer), terrain, terrains_of(tiles, (int)terrain_set));
			}
			break;
		case NOT_A_CELL:
			complain(m, index,
					"Cells holds %s, which is not a cell. Give each cell as a Vector2i, two whole numbers across and "
					"down, or as text such as 3, 4.",
					item.stringify());
			break;
		case NO_CELLS:
			complain(m, index,
					"Cells is empty, so there is nothing to paint. Add the cells, or read them from a list variable.");
			break;
		case NO_NODE:
			complain(m, index, "there is no node at At Node to paint under. Pick one, or leave it empty for Self.");
			break;
		default: break;
	}
}
