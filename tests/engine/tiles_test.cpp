// Tiles of every form and layout, ways over a grid, pieces in three dimensions, noise, languages, and files by other names.
#include "stage.h"

#include <godot_cpp/classes/a_star_grid2d.hpp>
#include <godot_cpp/classes/fast_noise_lite.hpp>
#include <godot_cpp/classes/grid_map.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/resource_uid.hpp>
#include <godot_cpp/classes/tile_data.hpp>
#include <godot_cpp/classes/tile_map_layer.hpp>
#include <godot_cpp/classes/tile_set.hpp>
#include <godot_cpp/classes/tile_set_atlas_source.hpp>
#include <godot_cpp/classes/translation.hpp>
#include <godot_cpp/classes/translation_server.hpp>

using namespace stage;

// Gives each test an empty tile set with cells of 32 by 16 and a layer in the tree that uses it;
// tests change the set after the layer has got it, so the layer must follow along.
class TilesTest : public Stage {
protected:
	TileMapLayer *layer = nullptr;
	Ref<TileSet> set;

	void SetUp() override {
		Stage::SetUp();
		layer = add<TileMapLayer>("Layer");
		set.instantiate();
		set->set_tile_size(Vector2i(32, 16));
		layer->set_tile_set(set);
	}
	std::string around(const Vector2i &p_cell) {
		return String(Variant(layer->get_surrounding_cells(p_cell))).utf8().get_data();
	}
};

TEST_F(TilesTest, EachPlaceHasItsCellInEveryFormAndLayout) {
	for (int shape = 0; shape < 4; shape++) {
		for (int layout = 0; layout < 6; layout++) {
			for (int axis = 0; axis < 2; axis++) {
				set->set_tile_shape(TileSet::TileShape(shape));
				set->set_tile_layout(TileSet::TileLayout(layout));
				set->set_tile_offset_axis(TileSet::TileOffsetAxis(axis));
				SCOPED_TRACE(std::to_string(shape) + " " + std::to_string(layout) + " " + std::to_string(axis));
				for (int i = 0; i < 36; i++) {
					// From (-3, -3) to (2, 2): below zero, rounding toward zero instead of down
					// would hit the wrong cell.
					const Vector2i cell(i % 6 - 3, i / 6 - 3);
					const Vector2 middle = layer->map_to_local(cell);
					EXPECT_EQ(layer->local_to_map(middle), cell);
					// Both steps stay inside even the isometric diamond, which reaches 16 to the
					// sides and 8 up.
					EXPECT_EQ(layer->local_to_map(middle + Vector2(7, 0)), cell);
					EXPECT_EQ(layer->local_to_map(middle + Vector2(0, -3)), cell);
				}
			}
		}
	}
	set->set_tile_shape(TileSet::TILE_SHAPE_ISOMETRIC);
	set->set_tile_layout(TileSet::TILE_LAYOUT_DIAMOND_DOWN);
	set->set_tile_offset_axis(TileSet::TILE_OFFSET_AXIS_HORIZONTAL);
	// The first middle is (16, 8). A step in x adds (16, 8), a step in y adds (-16, 8).
	EXPECT_EQ(layer->map_to_local(Vector2i(1, 0)), Vector2(32, 16));
	EXPECT_EQ(layer->map_to_local(Vector2i(0, 1)), Vector2(0, 16));
	EXPECT_EQ(around(Vector2i(0, 0)), "[(1, 0), (0, 1), (-1, 0), (0, -1)]");
	set->set_tile_shape(TileSet::TILE_SHAPE_HEXAGON);
	set->set_tile_layout(TileSet::TILE_LAYOUT_STACKED);
	// Odd rows are shifted right by half a cell, so (0, 1) touches columns 0 and 1 in the rows
	// above and below.
	EXPECT_EQ(around(Vector2i(0, 1)), "[(1, 1), (1, 2), (0, 2), (-1, 1), (0, 0), (1, 0)]");
}

TEST_F(TilesTest, TilesKnowWhatWasSaidOfThem) {
	Ref<TileSetAtlasSource> sheet;
	sheet.instantiate();
	// A tile can hold only values for which the set has a layer or terrain, so these come first,
	// and the sheet joins the set before its tile is filled.
	set->add_custom_data_layer();
	set->set_custom_data_layer_name(0, "danger");
	set->add_physics_layer();
	set->add_terrain_set();
	set->add_terrain(0);
	const int source = set->add_source(sheet, 3);
	sheet->create_tile(Vector2i(1, 0));
	TileData *lava = sheet->get_tile_data(Vector2i(1, 0), 0);
	lava->set_custom_data("danger", 5);
	lava->add_collision_polygon(0);
	// The terrain is a number within its set, so the set must be chosen first.
	lava->set_terrain_set(0);
	lava->set_terrain(0);

	layer->set_cell(Vector2i(2, 2), source, Vector2i(1, 0));
	EXPECT_EQ(layer->get_cell_tile_data(Vector2i(2, 2))->get_custom_data("danger"), Variant(5));
	EXPECT_EQ(layer->get_cell_tile_data(Vector2i(0, 0)), nullptr);
	EXPECT_EQ(lava->get_collision_polygons_count(0), 1);
	// The set has one tile of this terrain, so it must be taken, and the same TileData shows it;
	// terrain -1 then empties the cell.
	layer->set_cells_terrain_connect(Array::make(Vector2i(5, 5)), 0, 0);
	EXPECT_EQ(layer->get_cell_tile_data(Vector2i(5, 5)), lava);
	layer->set_cells_terrain_connect(Array::make(Vector2i(5, 5)), 0, -1);
	EXPECT_EQ(layer->get_cell_source_id(Vector2i(5, 5)), -1);
}

TEST_F(TilesTest, WaysAreShortestAndHeedTheDiagonalMode) {
	Ref<AStarGrid2D> grid;
	grid.instantiate();
	grid->set_region(Rect2i(-2, -2, 5, 5));
	grid->update();
	// Cells include both ends. With (1, 0) solid, the diagonal to (1, 1) has one free neighbour,
	// (0, 1): enough for "at least one walkable", while "only if no obstacles" must go round by
	// (0, 1) and takes 4.
	const struct {
		AStarGrid2D::DiagonalMode mode;
		int cells;
	} cases[] = {{AStarGrid2D::DIAGONAL_MODE_ALWAYS, 3}, {AStarGrid2D::DIAGONAL_MODE_NEVER, 5},
			{AStarGrid2D::DIAGONAL_MODE_AT_LEAST_ONE_WALKABLE, 3},
			{AStarGrid2D::DIAGONAL_MODE_ONLY_IF_NO_OBSTACLES, 4}};
	grid->set_point_solid(Vector2i(1, 0));
	for (const auto &each : cases) {
		grid->set_diagonal_mode(each.mode);
		EXPECT_EQ(grid->get_id_path(Vector2i(0, 0), Vector2i(2, 2)).size(), each.cells) << each.mode;
	}
	// Closes column 1 over the whole height. A partial way then ends at the nearest cell in reach,
	// here the start itself.
	for (int y = -2; y < 3; y++) {
		grid->set_point_solid(Vector2i(1, y));
	}
	EXPECT_TRUE(grid->get_id_path(Vector2i(0, 0), Vector2i(2, 0)).is_empty());
	EXPECT_EQ(grid->get_id_path(Vector2i(0, 0), Vector2i(2, 0), true).size(), 1);
	EXPECT_EQ(grid->get_id_path(Vector2i(0, 0), Vector2i(0, 0)).size(), 1);
}

TEST_F(TilesTest, PiecesTurnByQuarters) {
	GridMap *map = add<GridMap>("Map");
	map->set_cell_item(Vector3i(-1, 0, 2), 7, 16);
	EXPECT_EQ(map->get_cell_item(map->local_to_map(Vector3(-0.5, 1, 5))), 7);
	// Indices after 0 to 4 quarter turns about the upright axis; the fourth is back at 0. The
	// angles are not exact in floating point, so the basis must be matched with some tolerance.
	const int of_turns[] = {0, 16, 10, 22, 0};
	for (int i = 0; i < 5; i++) {
		EXPECT_EQ(map->get_orthogonal_index_from_basis(Basis(Vector3(0, 1, 0), i * Math_PI / 2)), of_turns[i]);
	}
}

TEST_F(TilesTest, NoiseIsTheSameForTheSameSeed) {
	Ref<FastNoiseLite> noise, other;
	noise.instantiate();
	other.instantiate();
	other->set_seed(1);
	noise->set_frequency(0.3f);
	other->set_frequency(0.3f);
	float most = 0, change = 0;
	int alike = 0;
	for (int i = 0; i < 1000; i++) {
		const float here = noise->get_noise_2d(i * 0.1f, i * 0.07f);
		most = MAX(most, std::abs(here));
		change = MAX(change, std::abs(here - noise->get_noise_2d(i * 0.1f + 0.01f, i * 0.07f)));
		alike += std::abs(here - other->get_noise_2d(i * 0.1f, i * 0.07f)) < 0.001f;
	}
	// The lower bound keeps a flat zero from passing.
	EXPECT_GT(most, 0.4f);
	EXPECT_LE(most, 1.0f);
	EXPECT_LT(change, 0.02f);
	EXPECT_LT(alike, 50);
}

TEST_F(TilesTest, TheClosestLanguageSpeaks) {
	TranslationServer *server = TranslationServer::get_singleton();
	for (const char *locale : {"fr", "de"}) {
		Ref<Translation> words;
		words.instantiate();
		words->set_locale(locale);
		words->add_message("Yes", String(locale) == "fr" ? "Oui" : "Ja");
		server->add_translation(words);
	}
	// No words are there for Canada, so the language alone decides.
	server->set_locale("fr-ca");
	EXPECT_EQ(server->get_locale(), "fr_CA");
	EXPECT_EQ(server->get_locale_name("fr_CA"), "French (Canada)");
	EXPECT_EQ(server->translate("Yes"), StringName("Oui"));
	EXPECT_EQ(server->compare_locales("fr", "de"), 0);
	EXPECT_GT(server->compare_locales("fr_CA", "fr"), server->compare_locales("fr_CA", "fr_FR"));
	// The server outlives the test, so later ones would speak French.
	server->clear();
	server->set_locale("en");
}

TEST_F(TilesTest, FilesLoadInTheBackgroundAndByTheirLastingNames) {
	ResourceUID *names = ResourceUID::get_singleton();
	const String name = names->id_to_text(123456789);
	EXPECT_EQ(names->text_to_id(name), 123456789);
	EXPECT_EQ(names->text_to_id("uid://<invalid>"), -1);
	// A text can be made of a number alone; without a path entered for it, nothing exists there.
	EXPECT_FALSE(ResourceLoader::get_singleton()->exists(name));

	ResourceLoader *loader = ResourceLoader::get_singleton();
	const String missing = "res://missing.tscn";
	EXPECT_EQ(loader->load_threaded_get_status(missing), ResourceLoader::THREAD_LOAD_INVALID_RESOURCE);
	loader->load_threaded_request(missing);
	// The request does not fail at once: the load runs over the following frames, and failing
	// counts as full progress.
	EXPECT_EQ(loader->load_threaded_get_status(missing), ResourceLoader::THREAD_LOAD_IN_PROGRESS);
	idle();
	idle();
	Array progress;
	EXPECT_EQ(loader->load_threaded_get_status(missing, progress), ResourceLoader::THREAD_LOAD_FAILED);
	EXPECT_EQ(progress, Array::make(1.0));
}
