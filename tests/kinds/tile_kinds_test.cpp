// Maps of tiles and of 3D pieces: what is in a cell, changing it, painting terrain, and the shortest way across.
#include "bodies_stage.h"
#include "kind_stage.h"
#include "pressing.h"

#include <godot_cpp/classes/area3d.hpp>
#include <godot_cpp/classes/camera2d.hpp>
#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/grid_map.hpp>
#include <godot_cpp/classes/mesh_library.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/collision_shape2d.hpp>
#include <godot_cpp/classes/rectangle_shape2d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/placeholder_texture2d.hpp>
#include <godot_cpp/classes/tile_data.hpp>
#include <godot_cpp/classes/tile_map_layer.hpp>
#include <godot_cpp/classes/tile_set.hpp>
#include <godot_cpp/classes/tile_set_atlas_source.hpp>

using namespace stage;

// Tries the actions and the condition for tile layers and grid maps on a small map that SetUp
// builds anew for each test. A test lays rows of tiles with lay(), plays an action with the hero
// as the node it works for, and then looks at the layer, the hero, the variables, the events and
// the warnings. Tiles are 10 pixels wide, so a position divided by 10 and rounded down is its
// cell, and the middle of cell (0, 0) is (5, 5). A test that plays in a loop deletes its machine
// at the end of each round, so that the next one starts alone.
class TileKindsTest : public WithBodies<KindStage> {
protected:
	static constexpr const char *GET = "SCGetCellAction", *SET = "SCSetCellAction", *PAINT = "SCPaintTerrainAction",
								*PIECE = "SCGridMapCellAction", *PATH = "SCGridPathAction", *TILE = "SCTileCondition";
	/// The tiles of the sheet: grass, a wall, and ice, which carries a surface.
	static inline const Vector2i GRASS{0, 0}, WALL{1, 0}, ICE{2, 0};

	// Sits at /root/Ground, the path that on_ground() gives to the actions.
	TileMapLayer *layer = nullptr;
	Node2D *hero = nullptr;
	// Kept so that a test can change the set that the layer already uses.
	Ref<TileSet> tiles;

	// The order matters: the data, physics and terrain layers must be in the set, and the sheet
	// too, before a tile can be given values for them.
	void SetUp() override {
		KindStage::SetUp();
		Ref<TileSetAtlasSource> sheet;
		sheet.instantiate();
		// A sheet has room for tiles only where its picture is.
		Ref<PlaceholderTexture2D> picture;
		picture.instantiate();
		// Three tiles of 10 by 10 pixels side by side.
		picture->set_size(Vector2(30, 10));
		sheet->set_texture(picture);
		sheet->set_texture_region_size(Vector2i(10, 10));
		tiles.instantiate();
		tiles->set_tile_size(Vector2i(10, 10));
		for (const char *name : {"danger", "surface"}) {
			tiles->add_custom_data_layer();
			// A new layer goes to the end, so the last index is the one to name.
			tiles->set_custom_data_layer_name(tiles->get_custom_data_layers_count() - 1, name);
		}
		tiles->add_physics_layer();
		tiles->add_terrain_set();
		tiles->add_terrain(0);
		tiles->set_terrain_name(0, 0, "Grass");
		// The first source of a set gets the id 0, which lay() uses.
		tiles->add_source(sheet);
		for (const Vector2i &place : {GRASS, WALL, ICE}) {
			sheet->create_tile(place);
		}
		// Grass is the only tile of terrain 0, so painting that terrain puts down grass.
		sheet->get_tile_data(GRASS, 0)->set_terrain_set(0);
		sheet->get_tile_data(GRASS, 0)->set_terrain(0);
		sheet->get_tile_data(WALL, 0)->add_collision_polygon(0);
		// The points are measured from the middle of the tile, so this square fills it. Grass and
		// ice have no shape, and things fall through them.
		sheet->get_tile_data(WALL, 0)->set_collision_polygon_points(
				0, 0, PackedVector2Array({Vector2(-5, -5), Vector2(5, -5), Vector2(5, 5), Vector2(-5, 5)}));
		sheet->get_tile_data(ICE, 0)->set_custom_data("surface", "ice");
		// A whole number, unlike the text of "surface", so that comparing across types can be
		// tried.
		sheet->get_tile_data(ICE, 0)->set_custom_data("danger", 2);
		layer = add<TileMapLayer>("Ground");
		layer->set_tile_set(tiles);
		hero = add<Node2D>("Hero");
		hero->set_position(Vector2(5, 5));
	}

	/// Lays rows from the cell at the origin: "." grass, "#" a wall, "~" ice, " " nothing.
	void lay(std::initializer_list<const char *> p_rows) {
		// A test may lay a second map without leftovers of the first.
		layer->clear();
		int y = 0;
		for (const char *row : p_rows) {
			for (int x = 0; row[x]; x++) {
				if (row[x] != ' ') {
					layer->set_cell(Vector2i(x, y), 0, row[x] == '#' ? WALL : row[x] == '~' ? ICE : GRASS);
				}
			}
			y++;
		}
	}
	/// Settings for a kind that works on the layer.
	static Settings on_ground(const Settings &p_more) {
		// Settings are applied in order, so p_more can also replace one that came before.
		Settings all = {{"layer_path", NodePath("/root/Ground")}};
		all.insert(all.end(), p_more.begin(), p_more.end());
		return all;
	}
	bool holds(const Settings &p_settings) {
		play(Array::make(
					 make("SCCheckAction", {{"condition", make(TILE, on_ground(p_settings))}, {"true_event", "yes"}})),
				{}, hero);
		// The events have to be read while the machine is still there.
		const bool yes = heard() == Words{"yes"};
		memdelete(machine);
		return yes;
	}
};

TEST_F(TileKindsTest, TheirLines) {
	// These lines show what the numbers of "at" stand for: 0 is a node's place, 1 the mouse, 2 a
	// given cell and 3 a list of cells.
	expect_summaries({
			{GET, {}, "Look at the tile (0, 0)"},
			{GET, {{"cell_offset", Vector2i(0, 1)}}, "Look at the tile under it"},
			{GET, {{"data_name", "surface"}, {"store_in", "ground"}}, "ground = the surface of the tile"},
			{SET, {{"tile_in_the_sheet", Vector2i(3, 1)}, {"at", 1}}, "Put tile 3, 1 down under the mouse"},
			{SET, {{"erase", true}}, "Take the tile away"},
			{PAINT, {}, "Paint terrain 0 at Self"},
			{PAINT, {{"at", 3}}, "Pick the cells to paint"},
			{PAINT, {{"erase", true}, {"terrain_set", 1}, {"at", 3}, {"cells", Array::make(1, 2)}, {"mode", 1}},
					"Dig out the terrain of set 1 along a path of 2 cells"},
			{PIECE, {{"piece", 4}, {"at", 1}}, "Set item 4 in the grid cell under the mouse"},
			{PATH, {}, "Walk to cell (0, 0) on the grid"},
			{PATH, {{"move_along", false}, {"to", 1}, {"node_path", "Ant"}, {"store_path_in", "way"}},
					"Find a grid path from Ant to (pick one)'s cell, into way"},
			{TILE, {}, "There is a tile there"},
			{TILE, {{"test", 1}, {"data_name", "surface"}, {"value", "ice"}}, "Tile's surface is ice"},
	});
	// Settings that no longer matter are hidden: erasing needs no tile, clearing needs no piece,
	// and a path that is only looked up needs no speed.
	expect_shown({
			{SET, {{"erase", true}}, "layer_path at at_node_path cell_offset erase"},
			{PAINT, {{"at", 3}}, "layer_path at cells mode terrain_set terrain erase"},
			{PIECE, {{"change", 1}, {"at", 1}}, "grid_path change at cell_offset"},
			{PATH, {{"to", 2}, {"move_along", false}},
					"layer_path node_path to solid solid_cells_variable diagonal_mode move_along store_path_in "
					"no_path_event"},
			{TILE, {}, "test layer_path at_node_path cell_offset"},
	});
}

TEST_F(TileKindsTest, WhatTheyComplainAbout) {
	// The lower row is all wall, so the hero in the upper one cannot get to (0, 1).
	lay({"..", "##"});
	add("Plain");
	const Variant plain = NodePath("/root/Plain"), missing = NodePath("/root/Missing");
	// With At Node on the hero, the place is in order and the complaint is about the setting in
	// question.
	const auto here = [&](const Settings &p_more) {
		Settings all = on_ground(p_more);
		all.push_back({"at_node_path", NodePath("/root/Hero")});
		return all;
	};
	// The same for Grid Path, which would otherwise stop at Self not being a 2D node.
	const auto walks = [&](const Settings &p_more) {
		Settings all = on_ground(p_more);
		all.push_back({"node_path", NodePath("/root/Hero")});
		return all;
	};
	// Rows give a kind, its settings, words of the warning and the variables it needs. With Solid
	// at 2 every tile is a wall, including the one the hero stands on, which is why that warning
	// differs from the one above it.
	expect_complaints({
			{GET, {}, "Get Cell on Machine: Self is not a TileMapLayer. Pick"},
			{GET, {{"layer_path", missing}}, "Get Cell on Machine: there is no TileMapLayer here to look at."},
			{GET, on_ground({{"at_node_path", missing}}), "Get Cell on Machine: there is no node at At Node"},
			{GET, on_ground({{"at_node_path", plain}}), "Get Cell on Machine: Plain is a Node, which has no place"},
			{GET, here({{"data_name", "x"}, {"store_in", "y"}}),
					"Get Cell on Machine: Ground's tile set has no custom data called \"x\", so y is always left "
					"empty. "
					"Its custom data is danger and surface.",
					{{"y", ""}}},
			{SET, here({{"source", 7}}), "Set Cell on Machine: Ground's tile set has no tile sheet 7,"},
			{SET, here({{"tile_in_the_sheet", Vector2i(9, 9)}}),
					"Set Cell on Machine: Ground's tile sheet has no tile at 9,"},
			{SET, here({{"alternative", 1}}), "Set Cell on Machine: the tile at 0, 0 has no alternative 1,"},
			{PAINT, here({{"terrain_set", 1}}), "Paint Terrain on Machine: Ground has no terrain set 1. It has 1,"},
			{PAINT, here({{"terrain", 1}}),
					"Paint Terrain on Machine: terrain set 0 of Ground has no terrain 1. Its terrains are 0 Grass."},
			{PAINT, here({{"at", 3}}), "Paint Terrain on Machine: Cells is empty,"},
			{PAINT, here({{"at", 3}, {"cells", Array::make("1, 2", "3, x")}}),
					"Paint Terrain on Machine: Cells holds 3, x, which is not a cell."},
			{PIECE, {{"grid_path", missing}}, "Grid Map Cell on Machine: there is no GridMap here."},
			{PATH, {{"layer_path", missing}}, "Grid Path on Machine: there is no TileMapLayer with a tile set here"},
			{PATH, {}, "Grid Path on Machine: Self is not a 2D node,"},
			{PATH, walks({{"solid", 1}}), "Grid Path on Machine: Solid is Custom Data, and Data Name is empty,"},
			{PATH, walks({{"to", 1}}), "Grid Path on Machine: there is no 2D node to go to."},
			{PATH, walks({{"to_cell", Vector2(0, 1)}}),
					"Grid Path on Machine: there is no way from cell (0, 0) to cell (0, 1) on Ground: set No Path "
					"Event"},
			{PATH, walks({{"solid", 2}, {"to_cell", Vector2(1, 1)}}),
					"Grid Path on Machine: there is no way from cell (0, 0) to cell (1, 1) on Ground: the cell it "
					"stands "
					"on counts"},
			{PATH, walks({{"solid_cells_variable", "v"}}), "Grid Path on Machine: v holds an int, not a list of cells,",
					{{"v", 3}}},
	});
	// None of the refused changes above may have touched the map.
	EXPECT_EQ(layer->get_cell_atlas_coords(Vector2i(0, 0)), GRASS);
}

TEST_F(TileKindsTest, ACellIsReadAndChanged) {
	lay({".", "~"});
	// The starting values are all wrong on purpose, so each one that comes out right was written.
	const Settings variables = {{"surface", 7}, {"any", 0}, {"cell", 0}};
	// The hero stands in (0, 0), and the offset makes it the cell below, with the ice.
	play(Array::make(make(GET,
				 on_ground({{"cell_offset", Vector2i(0, 1)}, {"data_name", "surface"}, {"store_in", "surface"},
						 {"store_has_tile_in", "any"}, {"store_cell_in", "cell"}, {"found_event", "floor"},
						 {"empty_event", "gap"}, {"run_mode", EVERY_FRAME}}))),
			variables, hero);
	EXPECT_EQ(heard(), Words{"floor"});
	EXPECT_EQ(value("surface"), Variant("ice"));
	EXPECT_EQ(value("cell"), Variant(Vector2i(0, 1)));
	// Now the cell looked at is (1, 1), where nothing was laid. The old "ice" must not stay
	// behind: the variable is emptied.
	hero->set_position(Vector2(15, 5));
	idle();
	EXPECT_EQ(heard(), Words{"gap"});
	EXPECT_EQ(value("surface"), Variant());
	EXPECT_FALSE(value("any"));

	// Without an offset, the cell is the one the hero is in, (1, 0).
	play(Array::make(make(SET, on_ground({{"tile_in_the_sheet", WALL}}))), {}, hero);
	EXPECT_EQ(layer->get_cell_atlas_coords(Vector2i(1, 0)), WALL);
	play(Array::make(make(SET, on_ground({{"erase", true}}))), {}, hero);
	EXPECT_EQ(layer->get_cell_source_id(Vector2i(1, 0)), -1);
}

TEST_F(TileKindsTest, WhatRestsOnATileFallsWhenItIsOpened) {
	const Settings here = on_ground({{"at", 0}, {"at_node_path", NodePath("..")}});
	const Settings opened = on_ground({{"at_node_path", NodePath("..")}, {"tile_in_the_sheet", GRASS}});
	// Both ways of swapping the wall for grass, which has no shape, must let the crate through.
	for (const Ref<Resource> &action : {make(SET, opened), make(PAINT, here)}) {
		lay({"###"});
		RigidBody2D *crate = add<RigidBody2D>("Crate");
		CollisionShape2D *shape = memnew(CollisionShape2D);
		Ref<RectangleShape2D> box;
		box.instantiate();
		// Narrower than a tile, so that it fits through a gap of one cell.
		box->set_size(Vector2(8, 8));
		shape->set_shape(box);
		crate->add_child(shape);
		// Half its height is 4, so its underside lies exactly on the top of the tiles at 0.
		crate->set_position(Vector2(15, -4));
		run(3);
		// A sleeping body does not notice by itself that the ground is gone. The fall below
		// therefore shows that the action woke it.
		ASSERT_TRUE(crate->is_sleeping());
		hero->set_position(Vector2(15, 5));
		play(Array::make(action), {}, hero);
		run(1);
		EXPECT_GT(crate->get_position().y, 50);
		memdelete(machine);
		memdelete(crate);
	}
}

TEST_F(TileKindsTest, NobodyHitsALayerThatIsGoing) {
	lay({".#"});
	// Gives the physics time to take in the new wall, or the ray would find nothing.
	run(0.1);
	const Ref<Resource> look =
			make("SCRaycastAction", {{"direction", Vector2(1, 0)}, {"distance", 20}, {"store_node_in", "seen"}});
	// From x = 5 a ray of 20 pixels reaches 25, and the wall begins at 10.
	play(Array::make(look), {{"seen", Variant()}}, hero);
	EXPECT_EQ(value("seen"), Variant(layer));
	memdelete(machine);
	// Both actions run in the same go: the layer is only queued for deletion and still there when
	// the ray is cast, yet it must not be handed out.
	play(Array::make(make("SCQueueFreeAction", {{"node_path", layer->get_path()}}), look), {{"seen", Variant()}}, hero);
	EXPECT_EQ(value("seen"), Variant());
}

TEST_F(TileKindsTest, ALayerWithoutATileSetIsToldOfOnce) {
	layer->set_tile_set(Ref<TileSet>());
	play(Array::make(make(SET, on_ground({{"run_mode", EVERY_FRAME}}))), {}, hero);
	// Many frames of the same trouble give one warning and no errors from the engine.
	run(0.2);
	EXPECT_EQ(warnings.size(), 1u);
	EXPECT_EQ(take_errors(), 0u);
}

TEST_F(TileKindsTest, TheMousePointsAtAMapOnTheScreenWhereverTheCameraIs) {
	Camera2D *camera = add<Camera2D>("Camera");
	camera->set_position(Vector2(5000, 5000));
	// A CanvasLayer does not move with the camera, so the mouse must be measured on the layer's
	// own canvas.
	layer->reparent(add<CanvasLayer>("Screen"));
	// 25 and 15 divided by the tile size of 10 give cell (2, 1).
	mouse_to(root, Vector2(25, 15));
	run(FRAME);
	// The layer has moved in the tree, so the path in on_ground() no longer leads to it.
	const NodePath map = layer->get_path();
	play(Array::make(make(GET, {{"layer_path", map}, {"at", 1}, {"store_cell_in", "cell"}})));
	EXPECT_EQ(value("cell"), Variant(Vector2i(2, 1)));
	play(Array::make(make(PAINT, {{"layer_path", map}, {"at", 1}})));
	EXPECT_EQ(layer->get_cell_atlas_coords(Vector2i(2, 1)), GRASS);
}

TEST_F(TileKindsTest, TerrainIsPaintedAllOrNothing) {
	const auto paint = [&](const Array &p_cells, bool p_erase = false) {
		layer->clear();
		layer->set_cell(Vector2i(9, 9), 0, WALL);
		// Erasing is given terrain 9, which does not exist, to show that digging out pays no heed
		// to the terrain.
		play(Array::make(make(
				PAINT, on_ground({{"at", 3}, {"cells", p_cells}, {"erase", p_erase}, {"terrain", p_erase ? 9 : 0}}))));
		// Taken away before the cells are listed, so that only painted ones are left.
		layer->erase_cell(Vector2i(9, 9));
		Array cells = layer->get_used_cells();
		// Sorted, since the layer promises no order of its used cells.
		cells.sort();
		return std::string(String(Variant(cells)).utf8().get_data());
	};
	// Text may have spaces and a plus sign. Vectors are rounded to the nearest cell, halves away
	// from zero, so (2.5, -2.5) becomes (3, -3). Of a Vector3, x and y count and the 9 is dropped.
	EXPECT_EQ(paint(Array::make(" -2,+5 ", Vector2(2.5, -2.5), Vector3(1.4, 2.6, 9))), "[(-2, 5), (1, 3), (3, -3)]");
	EXPECT_EQ(paint(Array::make(Vector2i(1, 1), Vector2i(9, 9)), true), "[]");
	// A good cell goes along with each bad one, and it must stay unpainted too.
	for (const char *bad : {"3", "3,", "3,4,5", "3.5, 1", "a, 1"}) {
		EXPECT_EQ(paint(Array::make(Vector2i(1, 1), bad)), "[]") << bad;
	}
	EXPECT_EQ(paint(Array::make(5)), "[]");
}

// Tiles that also have edges towards another terrain don't fit to an empty map by themselves.
TEST_F(TileKindsTest, RoadsHaveNoHolesAndTheirEdgesMeet) {
	// The place in this list is the number of the side's bit, both when the tiles are made and
	// when the road is checked.
	const std::pair<TileSet::CellNeighbor, Vector2i> sides[] = {{TileSet::CELL_NEIGHBOR_RIGHT_SIDE, Vector2i(1, 0)},
			{TileSet::CELL_NEIGHBOR_BOTTOM_SIDE, Vector2i(0, 1)}, {TileSet::CELL_NEIGHBOR_LEFT_SIDE, Vector2i(-1, 0)},
			{TileSet::CELL_NEIGHBOR_TOP_SIDE, Vector2i(0, -1)}};
	const int grass = 0, road = 1;
	// Only the four sides count, not the corners, so 16 tiles cover every case.
	tiles->set_terrain_set_mode(0, TileSet::TERRAIN_MODE_MATCH_SIDES);
	tiles->add_terrain(0);
	Ref<TileSetAtlasSource> sheet;
	sheet.instantiate();
	Ref<PlaceholderTexture2D> picture;
	picture.instantiate();
	picture->set_size(Vector2(160, 10));
	sheet->set_texture(picture);
	sheet->set_texture_region_size(Vector2i(10, 10));
	tiles->add_source(sheet);
	// In the place of each tile is a bit for each side that the road goes on to.
	for (int place = 0; place < 16; place++) {
		sheet->create_tile(Vector2i(place, 0));
		TileData *tile = sheet->get_tile_data(Vector2i(place, 0), 0);
		tile->set_terrain_set(0);
		tile->set_terrain(road);
		for (int side = 0; side < 4; side++) {
			// The shift comes before the "and". Tile 5, for example, has bits 0 and 2, a road that
			// runs from right to left.
			tile->set_terrain_peering_bit(sides[side].first, place >> side & 1 ? road : grass);
		}
	}
	const auto expect_road = [&](int p_cells, const char *p_how) {
		// The count shows holes and stray tiles; the loop then shows whether each tile fits its
		// neighbours.
		EXPECT_EQ(layer->get_used_cells().size(), p_cells) << p_how;
		for (const Variant &each : layer->get_used_cells()) {
			const Vector2i cell = each;
			int place = 0;
			for (int side = 0; side < 4; side++) {
				// Works out the tile from the cells that are really filled. The upper left corner
				// of the square has neighbours to the right and below, so it needs tile 1 + 2 = 3.
				place |= (layer->get_cell_source_id(cell + sides[side].second) != -1) << side;
			}
			EXPECT_EQ(layer->get_cell_atlas_coords(cell), Vector2i(place, 0)) << p_how;
		}
	};
	Array square;
	for (int i = 0; i < 25; i++) {
		square.append(Vector2i(i % 5, i / 5));
	}
	play(Array::make(make(PAINT, on_ground({{"at", 3}, {"cells", square}, {"terrain", road}}))));
	expect_road(25, "a square");
	// Taking out the middle also changes the four cells round it: (1, 2) loses its right side and
	// goes from tile 15 to 14.
	play(Array::make(make(PAINT, on_ground({{"at", 2}, {"cell", Vector2i(2, 2)}, {"erase", true}}))));
	expect_road(24, "with a cell dug out");
	layer->clear();
	// The first four cells are (0, 0) to (3, 0), a straight line with ends 1 and 4 and two tiles 5
	// between them.
	play(Array::make(
			make(PAINT, on_ground({{"at", 3}, {"cells", square.slice(0, 4)}, {"mode", 1}, {"terrain", road}}))));
	expect_road(4, "a path");
}

TEST_F(TileKindsTest, ATileIsAskedAbout) {
	// The hero's own cell is empty and the ice lies below it.
	lay({"  ", "~"});
	// Passes with no offset set, so the condition looks one cell down by default.
	EXPECT_TRUE(holds({}));
	EXPECT_FALSE(holds({{"cell_offset", Vector2i(1, 1)}}));
	// Kinds of text are equal to each other and capitals count. A number matches its written form,
	// so the int 2 equals both "2" and 2.0.
	const struct {
		const char *data;
		Variant value;
		bool same;
	} cases[] = {{"surface", "ice", true}, {"surface", StringName("ice"), true}, {"surface", "Ice", false},
			{"danger", "2", true}, {"danger", 2.0, true}, {"danger", "3", false}};
	for (const auto &each : cases) {
		EXPECT_EQ(holds({{"test", 1}, {"data_name", each.data}, {"value", each.value}}), each.same) << each.data;
	}
	EXPECT_TRUE(warnings.empty());
	// From here on each question cannot be answered: no such data, then a node without a place.
	// Both give false and a warning.
	EXPECT_FALSE(holds({{"test", 1}, {"data_name", "nothing"}}));
	EXPECT_FALSE(holds({{"at_node_path", NodePath("/root")}}));
	EXPECT_EQ(warnings.size(), 2u);
}

TEST_F(TileKindsTest, APieceIsPutIntoACellAndNamed) {
	GridMap *grid = add<GridMap>("Grid");
	Ref<MeshLibrary> pieces;
	pieces.instantiate();
	// An id that is not the first possible one, so an index taken for an id would show.
	pieces->create_item(3);
	pieces->set_item_name(3, "Wall");
	grid->set_mesh_library(pieces);
	Node3D *builder = add<Node3D>("Builder");
	// Cells of a GridMap are 2 metres by default, so this is cell (0, 1, 0), and the offset in
	// change() leads down to (0, 0, 0).
	builder->set_position(Vector3(1, 3, 1));
	const auto change = [&](const Settings &p_settings) {
		Settings all = {{"grid_path", NodePath("/root/Grid")}, {"cell_offset", Vector3i(0, -1, 0)}};
		all.insert(all.end(), p_settings.begin(), p_settings.end());
		play(Array::make(make(PIECE, all)), {{"name", ""}, {"any", false}}, builder);
	};
	change({{"piece", 3}, {"turn", 2}});
	EXPECT_EQ(grid->get_cell_item(Vector3i(0, 0, 0)), 3);
	// Two quarter turns about the upright axis are number 10 in the grid's own list of
	// orientations.
	EXPECT_EQ(grid->get_cell_item_orientation(Vector3i(0, 0, 0)), 10);
	const Settings get = {{"change", 2}, {"store_name_in", "name"}, {"store_has_piece_in", "any"},
			{"found_event", "found"}, {"empty_event", "empty"}};
	change(get);
	EXPECT_EQ(value("name"), Variant("Wall"));
	EXPECT_EQ(heard(), Words{"found"});
	// Clears the cell, so the second look must find nothing and overwrite the true left in "any".
	change({{"change", 1}});
	change(get);
	EXPECT_EQ(value("any"), Variant(false));
	EXPECT_EQ(heard(), Words{"empty"});
	EXPECT_TRUE(warnings.empty());
	// The library has no piece 4, which is worth the first warning of the test.
	change({{"piece", 4}});
	EXPECT_EQ(warnings.size(), 1u);
}

/// A wall of two rows stands on the ground, whose top is as high as the grid.
TEST_F(TileKindsTest, TheMouseWorksOnThePieceThatItPointsAt) {
	constexpr int SET_PIECE = 0, CLEAR = 1, STONE = 0, WOOD = 1;
	Ref<MeshLibrary> pieces;
	pieces.instantiate();
	for (const int piece : {STONE, WOOD}) {
		pieces->create_item(piece);
		// The mouse finds pieces by their collision shapes, so each needs one.
		pieces->set_item_shapes(piece, Array::make(box(Vector3(1, 1, 1)), Transform3D()));
	}
	GridMap *grid = add<GridMap>("Grid");
	grid->set_mesh_library(pieces);
	grid->set_cell_size(Vector3(1, 1, 1));
	Camera3D *camera = add<Camera3D>("Camera");
	camera->set_position(Vector3(0.5f, 6, 8));
	camera->set_rotation_degrees(Vector3(-35, 0, 0));
	// An area that fills the whole scene. The mouse has to look through it to the pieces.
	solid<Area3D>("Room", Vector3(), box(Vector3(9, 9, 9)));
	// One point on the front of the lower row, one on the upper side of the wall, and one on the
	// top of the ground.
	const Vector3 face(0.5f, 0.5f, -3), top(0.5f, 2, -3.5f), floor(2.5f, 0, 0.5f);
	const Vector3i on_top(0, 1, 0);
	// Clearing takes the piece that is pointed at, and putting uses the free cell in front of the
	// side that was hit: z -3 before the wall at -4. The ground is different: without an offset
	// its own piece is swapped, and with one up the new piece lands on it. On the wall that offset
	// changes nothing.
	const struct {
		Vector3 pointed;
		int change;
		Vector3i cell, offset = Vector3i();
	} cases[] = {{face, CLEAR, Vector3i(0, 0, -4)}, {face, SET_PIECE, Vector3i(0, 0, -3)},
			{top, CLEAR, Vector3i(0, 1, -4)}, {top, SET_PIECE, Vector3i(0, 2, -4)}, {floor, CLEAR, Vector3i(2, -1, 0)},
			{floor, SET_PIECE, Vector3i(2, -1, 0)}, {floor, SET_PIECE, Vector3i(2, 0, 0), on_top},
			{face, SET_PIECE, Vector3i(0, 0, -3), on_top}, {top, SET_PIECE, Vector3i(0, 2, -4), on_top}};
	for (const auto &[pointed, change, cell, offset] : cases) {
		// Each round builds the scene anew, since the last one changed a piece.
		grid->clear();
		for (int x = -3; x <= 3; x++) {
			for (int z = -4; z <= 3; z++) {
				grid->set_cell_item(Vector3i(x, -1, z), STONE);
			}
			grid->set_cell_item(Vector3i(x, 0, -4), STONE);
			grid->set_cell_item(Vector3i(x, 1, -4), STONE);
		}
		// The shapes must have reached the physics before the mouse can hit them.
		run(0.1);
		// Turns the point in the world into the place on the screen where the camera shows it.
		mouse_to(root, camera->unproject_position(pointed));
		play(Array::make(make(PIECE, {{"at", 1}, {"change", change}, {"piece", WOOD}, {"cell_offset", offset}})), {},
				grid);
		// The scene is all stone, so wood can only come from the action.
		EXPECT_EQ(grid->get_cell_item(cell), change == CLEAR ? (int)GridMap::INVALID_CELL_ITEM : WOOD)
				<< cell.y << " " << change;
		memdelete(machine);
	}
}

TEST_F(TileKindsTest, AWalkerGoesRoundTheWallsAtItsOwnSpeed) {
	lay({".#.", ".#.", "..."});
	// Slow and fast frame rates must bring the walker to the same places at the same times.
	for (const int frames : {20, 60, 240}) {
		hero->set_position(Vector2(5, 5));
		play_states(Array::make(state("Walking",
										Array::make(make(PATH,
												on_ground({{"to_cell", Vector2(2, 0)}, {"cells_per_second", 6.0},
														{"store_path_in", "way"}}))),
										Array::make(transition("FINISHED", "There"))),
							state("There", Array())),
				{{"way", Variant()}}, hero);
		// Seven cells are six steps, which at 6 cells per second take exactly one second.
		EXPECT_EQ(String(value("way")), "[(0, 0), (0, 1), (0, 2), (1, 2), (2, 2), (2, 1), (2, 0)]");
		for (int i = 0; i < frames / 2; i++) {
			idle(1.0 / frames);
		}
		// After half a second three steps are done, and he stands in the middle of (1, 2).
		EXPECT_TRUE(hero->get_position().is_equal_approx(Vector2(15, 25))) << hero->get_position().x;
		// Two frames more than the other half, to leave room for the arrival and the change of
		// state.
		for (int i = 0; i < frames / 2 + 2; i++) {
			idle(1.0 / frames);
		}
		EXPECT_EQ(machine->get("current_state").stringify(), "There");
		EXPECT_TRUE(hero->get_position().is_equal_approx(Vector2(25, 5)));
		memdelete(machine);
	}
}

TEST_F(TileKindsTest, AWalkerWhoTurnsOffBetweenTwoCellsGoesRoundTheCorner) {
	lay({"..", "#."});
	// In cell (1, 0) but 4 pixels left of its middle, as if he had just come over from (0, 0).
	hero->set_position(Vector2(11, 5));
	play(Array::make(make(PATH, on_ground({{"to_cell", Vector2(1, 1)}, {"cells_per_second", 1.0}}))), {}, hero);
	for (int i = 0; i < 10; i++) {
		idle(0.1);
		const Vector2 here = hero->get_position();
		// He must stay on the lines through the middles of the cells: first along y = 5 to x = 15,
		// then straight down. A slanted line would fail both halves of the condition.
		EXPECT_TRUE(std::abs(here.x - 15) < 0.01f || std::abs(here.y - 5) < 0.01f) << here.x << ", " << here.y;
	}
	idle(0.01);
	// The single step takes its one second, although the 4 pixels to the middle come on top of its
	// 10.
	EXPECT_TRUE(hero->get_position().is_equal_approx(Vector2(15, 15)));
}

TEST_F(TileKindsTest, AWalkerWhoIsHitArrivesInTheMiddle) {
	lay({".."});
	for (const double speed : {0.0, 6.0}) {
		hero->set_position(Vector2(5, 5));
		// The punch shakes the hero's position while the walk is setting it, as neither waits for
		// the other.
		play(Array::make(make("SCPunchAction", {{"what", 0}, {"amount", Vector2(0, -3)}, {"wait_for_end", false}}),
					 make(PATH, on_ground({{"to_cell", Vector2(1, 0)}, {"cells_per_second", speed}}))),
				{}, hero);
		run(1);
		// Nothing of the shaking may be left in the place where he ends up.
		EXPECT_LT(hero->get_position().distance_to(Vector2(15, 5)), 0.001f) << speed;
		memdelete(machine);
	}
}

TEST_F(TileKindsTest, WallsMayBeAConstantOfAScript) {
	lay({"...", "..."});
	const Ref<Resource> path = make(PATH,
			on_ground({{"to_cell", Vector2(2, 0)}, {"move_along", false}, {"store_path_in", "way"},
					{"solid_cells_variable", "walls"}}));
	// The path is looked for only on "go", after the walls have been put into the variable.
	play_states(Array::make(state("Waiting", Array(), Array::make(transition("go", "Planning"))),
						state("Planning", Array::make(path))),
			{{"way", Array()}, {"walls", Array()}}, hero);
	// The list cannot be written to, like a constant in a script, so it has to be read without
	// changing it. Its two cells close the middle column.
	set_value("walls", constant(Array::make(Vector2i(1, 0), Vector2i(1, 1))));
	machine->call("send_event", "go");
	EXPECT_EQ(value("way"), Variant(Array())) << "both rows are closed";
	EXPECT_EQ(warnings.size(), 1u);
}

TEST_F(TileKindsTest, TheWayHeedsWhatIsSolid) {
	lay({"...", ".#.", "..~"});
	Node2D *unit = add<Node2D>("Unit");
	unit->set_position(Vector2(15, 5));
	// Gives the number of cells on the way, start included, or 0 when there is none.
	const auto steps = [&](const Settings &p_settings, const Variant &p_blocked = Array()) {
		Settings all = on_ground({{"to_cell", Vector2(2, 0)}, {"move_along", false}, {"store_path_in", "way"},
				{"solid_cells_variable", "units"}, {"no_path_event", "no way"}});
		all.insert(all.end(), p_settings.begin(), p_settings.end());
		play(Array::make(make(PATH, all)), {{"way", Variant()}, {"units", p_blocked}}, hero);
		return Array(value("way")).size();
	};
	EXPECT_EQ(steps({}), 3);
	// A node in the list blocks the cell it stands in: the unit closes (1, 0), and the way goes
	// round below. The hero does not shut himself in, and the text is passed over.
	EXPECT_EQ(steps({}, Array::make(unit, hero, "text")), 7);
	// Going slantwise past the wall at (1, 1) saves two cells: (0, 0), (0, 1), (1, 2), (2, 1), (2,
	// 0).
	EXPECT_EQ(steps({{"diagonal_mode", 0}}, Array::make(Vector2(1, 0))), 5);
	// Solid by data counts the ice, whose danger is 2, but not the wall, so the list closes the
	// middle column down to (1, 1). The ice at (2, 2) closes the last way round.
	EXPECT_EQ(steps({{"solid", 1}, {"data_name", "danger"}}, Array::make(Vector2i(1, 0), Vector2i(1, 1))), 0);
	EXPECT_EQ(heard(), Words{"no way"});
	// Where every tile is a wall, the way leads round the map.
	EXPECT_GT(steps({{"solid", 2}, {"to_cell", Vector2(3, 3)}}), 0);
	// Farther than anybody can search.
	EXPECT_EQ(steps({{"to_cell", Vector2(1e9, -1e9)}}), 0);
	// Too big for a whole number, so it has to be turned down before it is made into a cell.
	EXPECT_EQ(steps({{"to_cell", Vector2(1e30, 0)}}), 0);
	// With a No Path Event set, finding no way is an ordinary answer and not worth a warning.
	EXPECT_TRUE(warnings.empty());
	// Grid Path says so when the tiles of the layer are hexagons.
	tiles->set_tile_shape(TileSet::TILE_SHAPE_HEXAGON);
	steps({});
	EXPECT_EQ(warnings.size(), 1u);
}
