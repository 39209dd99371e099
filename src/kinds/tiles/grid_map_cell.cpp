// The Grid Map Cell kind; see the header.
#include "kinds/tiles/grid_map_cell.h"

void SCGridMapCellAction::_bind_methods() {
	using K = SCGridMapCellAction;
	about<K>(
			"Change or look at one cell of a GridMap, Godot's 3D grid of pieces. Build a wall where the player points, "
			"knock a block out, or ask what is under a character's feet. The piece is picked by name from the grid's "
			"mesh library.");
	setting<&K::grid_path>("The GridMap. Leave empty for Self, the node this Machine works on.");
	setting<&K::change>(choices<Change>({{"SET", "Set"}, {"CLEAR", "Clear"}, {"GET", "Get"}}), "What to do.");
	setting<&K::at>(choices<At>({{"A_NODE", "A Node"}, {"THE_MOUSE", "The Mouse"}}),
			"Where. The Mouse is the piece that it points at, and for Set the cell before that. At the GridMap's own "
			"height, Set puts the piece in place of the ground, unless Cell Offset says otherwise.");
	setting<&K::at_node_path>("The node whose cell it is. Leave empty for Self, the node this Machine works on.")
			.shown_for<&K::at>({A_NODE});
	setting<&K::cell_offset>("Move this many cells across, up and along from there. (0, -1, 0) is the cell below. With "
							 "Set and The Mouse, (0, 1, 0) builds on top of any ground.");
	setting<&K::piece>(
			range("0,100,1,or_greater,hide_slider"), "The piece to put, picked from the grid's mesh library.")
			.shown_for<&K::change>({SET});
	setting<&K::turn>(choices<Turn>({{"ROTATE_0", "Rotate 0"}, {"ROTATE_90", "Rotate 90"}, {"ROTATE_180", "Rotate 180"},
							  {"ROTATE_270", "Rotate 270"}}),
			"How far to turn the piece round as it goes down.")
			.shown_for<&K::change>({SET});
	setting<&K::store_name_in>(
			"For Get, the variable the piece's name goes into, empty text for an empty cell. Empty stores nothing.")
			.shown_for<&K::change>({GET});
	setting<&K::store_has_piece_in>(
			"For Get, the variable true or false goes into for whether the cell holds a piece. Empty stores nothing.")
			.shown_for<&K::change>({GET});
	setting<&K::found_event>("For Get, sent when the cell holds a piece. Empty sends nothing.")
			.shown_for<&K::change>({GET});
	setting<&K::empty_event>("For Get, sent when the cell is empty. Empty sends nothing.").shown_for<&K::change>({GET});

	ClassDB::bind_method(
			D_METHOD("_warn", "m", "index", "which", "node"), &K::_warn, DEFVAL(Variant((Object *)nullptr)));
}

String SCGridMapCellAction::_summary() const {
	const String where = at == THE_MOUSE ? " under the mouse" : "";
	switch (change) {
		case CLEAR: return "Empty the grid cell" + where;
		case GET: return "Get the grid cell" + where;
		default: return vformat("Set item %d in the grid cell%s", piece, where);
	}
}

void SCGridMapCellAction::_warn(SCMachineBase *m, int index, int which, Node *node) {
	switch (which) {
		case NO_GRID:
			complain(m, index, "%s. Pick the GridMap under Grid.",
					node ? name_of(node) + " is not a GridMap" : String("there is no GridMap here"));
			break;
		case NO_NODE:
			complain(
					m, index, "there is no node at At Node to find the cell of. Pick one, or leave it empty for Self.");
			break;
		case NO_PLACE: complain(m, index, "%s.", no_place_words(node, "At Node")); break;
		case NO_LIBRARY:
			if (node) {
				complain(m, index,
						"%s has no MeshLibrary to take pieces from, so nothing is put in the cell. Pick the piece from "
						"the list beside Piece.",
						name_of(node));
			}
			break;
		case NO_PIECE:
			if (node) {
				complain(m, index,
						"%s's MeshLibrary has no piece %d, so nothing is put in the cell. Pick the piece from the list "
						"beside Piece.",
						name_of(node), piece);
			}
			break;
		default: break;
	}
}
