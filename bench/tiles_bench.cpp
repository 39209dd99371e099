// 200 machines that ask in every frame whether there is floor below them, and a way across 128 by 128 cells, each beside a
// plain loop that asks the same layer. The figures are for one question, and for one search.
#include "bench.h"
#include "crowd.h"

#include <godot_cpp/classes/a_star_grid2d.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/tile_data.hpp>
#include <godot_cpp/classes/tile_map_layer.hpp>
#include <godot_cpp/classes/tile_set.hpp>
#include <godot_cpp/classes/tile_set_atlas_source.hpp>

using namespace godot;

// Compares tile questions asked through conditions and actions with direct calls on the same
// layer. `new_ground` builds a walled map under the root, where the resources find it by the path
// /root/Ground. Both cases call it while the crowd is being built and keep the pointer for the
// plain version.
static constexpr int SIDE = 128;

/// Grass all over, with walls that leave a way in snakes.
static TileMapLayer *new_ground() {
	Ref<TileSetAtlasSource> sheet;
	sheet.instantiate();
	Ref<TileSet> tiles;
	tiles.instantiate();
	// The physics layer and the source have to be in the set before a tile gets a polygon, as tile
	// data takes its layers from the set it belongs to.
	tiles->add_physics_layer();
	tiles->add_source(sheet);
	sheet->create_tile(Vector2i(0, 0));
	sheet->create_tile(Vector2i(1, 0));
	// The polygon gets no points. That it exists is enough for the plain search, which counts
	// polygons.
	sheet->get_tile_data(Vector2i(1, 0), 0)->add_collision_polygon(0);
	TileMapLayer *ground = memnew(TileMapLayer);
	ground->set_name("Ground");
	ground->set_tile_set(tiles);
	for (int y = 0; y < SIDE; y++) {
		for (int x = 0; x < SIDE; x++) {
			// Each eighth column is a wall with one gap, by turns at the top and at the bottom: x
			// = 4 is open at y = 0, x = 12 at y = 127. As a number, `wall` picks tile (0, 0) or
			// (1, 0).
			const bool wall = x % 8 == 4 && y != (x % 16 == 4 ? 0 : SIDE - 1);
			ground->set_cell(Vector2i(x, y), 0, Vector2i(wall, 0));
		}
	}
	Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop())->get_root()->add_child(ground);
	return ground;
}

BENCH("Is there a tile below?") {
	constexpr int COUNT = 200;
	const TileMapLayer *ground = nullptr;
	const Ref<Resource> question =
			bench::make("SCTileCondition", {{"layer_path", NodePath("/root/Ground")}, {"cell_offset", Vector2i(0, 1)}});
	const bench::Crowd<Node2D> crowd(COUNT,
			Array::make(
					bench::make("SCCheckAction", {{"condition", question}, {"false_event", "gap"}, {"run_mode", 1}})),
			[&](int i) {
				// Called for each body, but only the first call makes the layer.
				ground = ground ? ground : new_ground();
				return Vector2((float)i, 100);
			});
	bench::compare(
			20, [] { engine::run_idle_frame(1.0 / 60); },
			[&] {
				for (const Node2D *body : crowd.bodies) {
					// With the default tiles of 16 pixels, a body at (199, 100) is in cell (12, 6)
					// and asks about (12, 7), like `cell_offset` above.
					const Vector2i cell = ground->local_to_map(ground->to_local(body->get_global_position()));
					bench::keep(ground->get_cell_source_id(cell + Vector2i(0, 1)));
				}
			},
			COUNT);
}

BENCH("A way across 128 x 128 cells") {
	const TileMapLayer *ground = nullptr;
	const Ref<Resource> find_way = bench::make("SCGridPathAction",
			{{"layer_path", NodePath("/root/Ground")}, {"to_cell", Vector2(SIDE - 1, 0)}, {"move_along", false}});
	const bench::Crowd<Node2D> crowd(1, Array(), [&](int i) {
		ground = new_ground();
		// The middle of cell (0, 0) with default tiles, the same start as in the plain search.
		return Vector2(8, 8);
	});
	Node *machine = crowd.machines[0];
	bench::compare(
			2, [&] { find_way->call("enter", machine, 0); },
			[&] {
				Ref<AStarGrid2D> grid;
				grid.instantiate();
				grid->set_region(ground->get_used_rect());
				grid->set_diagonal_mode(AStarGrid2D::DIAGONAL_MODE_NEVER);
				// `update` clears what is solid, so it comes after the region and before the
				// walls.
				grid->update();
				for (int i = 0; i < SIDE * SIDE; i++) {
					const Vector2i cell(i % SIDE, i / SIDE);
					// `new_ground` fills each cell of the region, so there is tile data for every
					// one asked about here.
					grid->set_point_solid(cell, ground->get_cell_tile_data(cell)->get_collision_polygons_count(0) > 0);
				}
				bench::keep(grid->get_id_path(Vector2i(0, 0), Vector2i(SIDE - 1, 0)).size());
			});
}
