// The Tile condition; see the header.
#include "kinds/conditions/tile.h"

#include "kinds/tiles/layers.h"

void SCTileCondition::_bind_methods() {
	using K = SCTileCondition;
	about<K>("Ask about the tile at a place. Is there floor under my feet? Is there a gap ahead? Am I standing on ice? "
			 "Tick Invert for the opposite. An enemy uses that to turn around at the edge of a platform, with \"there "
			 "is a tile ahead and below\" inverted.");
	setting<&K::test>(
			choices<Test>({{"THERE_IS_A_TILE", "There Is A Tile"}, {"ITS_DATA_IS", "Its Data Is"}}), "What to ask.");
	setting<&K::layer_path>("The TileMapLayer to ask. Leave empty for Self, the node this Machine works on.");
	setting<&K::at_node_path>("The node whose place to look at. Leave empty for Self, the node this Machine works on.");
	setting<&K::cell_offset>(
			"Look this many cells across and down from there. (0, 1) is the cell below, the ground you are standing "
			"on.");
	setting<&K::data_name>(
			"The name of the custom data to read off the tile, as the tile set calls it, such as \"surface\" or "
			"\"damage\".")
			.shown_for<&K::test>({ITS_DATA_IS});
	setting<&K::value>(anything(Variant::STRING), "The value it has to be, for Its Data Is.")
			.shown_for<&K::test>({ITS_DATA_IS});

	ClassDB::bind_method(D_METHOD("_warn_tile", "m", "which", "node"), &K::_warn_tile);
}

String SCTileCondition::_summary() const {
	return test == ITS_DATA_IS ? vformat("Tile's %s is %s", data_name, value) : String("There is a tile there");
}

void SCTileCondition::_warn_tile(SCMachineBase *m, int which, Node *node) {
	const auto say = [&](const String &what) { say_warning(vformat("Tile on %s: ", name_of(m)) + what); };
	switch (which) {
		case NO_LAYER:
			say((node ? name_of(node) + " is not a TileMapLayer" : String("there is no TileMapLayer here to ask")) +
					", so the answer is no. Pick the TileMapLayer to ask under Layer.");
			break;
		case NO_NODE:
			say("there is no node at At Node to look under, so the answer is no. Pick one, or leave it empty for "
				"Self.");
			break;
		case NO_PLACE: say(SCMachineAction::no_place_words(node, "At Node") + ", so the answer is no."); break;
		case NO_SUCH_DATA:
			say(vformat("%s's tile set has no custom data called \"%s\", so the answer is always no. Its custom data "
						"is %s.",
					name_of(node), data_name, custom_data_in_words(node)));
			break;
		default: break;
	}
}
