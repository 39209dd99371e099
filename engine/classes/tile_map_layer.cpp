// Cells, each with a tile of the layer's set or none.
#include <godot_cpp/classes/tile_map_layer.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/tile_data.hpp>
#include <godot_cpp/classes/tile_set.hpp>
#include <godot_cpp/classes/tile_set_atlas_source.hpp>
#include <godot_cpp/core/error_macros.hpp>

#include <cmath>

// Keeps a map from cell coordinates to tiles and converts between cells and local positions. A
// cell stores only numbers: source id, place in the sheet and alternative; get_cell_tile_data
// looks them up in the tile set each time. Saving and loading pack the same numbers into bytes.
// The geometry below works on rows: map_to_local goes from cell to spot to position, local_to_map
// goes back, and get_surrounding_cells uses both, so the three have to agree on row heights and
// layouts.
ENGINE_CLASS(TileMapLayer)

namespace godot {

ENGINE_RESOURCE_ACCESS(TileMapLayer, TileSet, tile_set)

// ---- Cells ----

void TileMapLayer::set_cell(
		const Vector2i &p_coords, int32_t p_source_id, const Vector2i &p_atlas_coords, int32_t p_alternative_tile) {
	// No empty tile is stored from here: a negative source id means none, so set_cell with the
	// coordinates alone, where a script gets -1 by default, clears the cell.
	if (p_source_id < 0) {
		erase_cell(p_coords);
	} else {
		cells[p_coords] = {p_source_id, p_atlas_coords, p_alternative_tile};
	}
}
void TileMapLayer::erase_cell(const Vector2i &p_coords) { cells.erase(p_coords); }

TileMapLayer::Tile TileMapLayer::tile_at(const Vector2i &p_coords) const {
	const auto cell = cells.find(p_coords);
	// An empty cell reads as a default Tile, so the getters below need no check of their own.
	// set_cells_terrain_connect counts on its source being negative.
	return cell == cells.end() ? Tile() : cell->second;
}
int32_t TileMapLayer::get_cell_source_id(const Vector2i &p_coords) const { return tile_at(p_coords).source; }
Vector2i TileMapLayer::get_cell_atlas_coords(const Vector2i &p_coords) const { return tile_at(p_coords).place; }
int32_t TileMapLayer::get_cell_alternative_tile(const Vector2i &p_coords) const {
	return tile_at(p_coords).alternative;
}

TileData *TileMapLayer::get_cell_tile_data(const Vector2i &p_coords) const {
	const Tile tile = tile_at(p_coords);
	const Ref<TileSet> set = get_tile_set();
	// Asked first because get_source reports an error for an unknown id, and an empty cell is an
	// ordinary case here. The same holds for has_alternative_tile and get_tile_data below.
	if (set.is_null() || !set->has_source(tile.source)) {
		return nullptr;
	}
	const TileSetAtlasSource *sheet = Object::cast_to<TileSetAtlasSource>(set->get_source(tile.source).ptr());
	// The TileData still belongs to the sheet, which deletes it in its destructor, so callers must
	// not free it. Sources of another kind give null.
	return sheet && sheet->has_alternative_tile(tile.place, tile.alternative)
			? sheet->get_tile_data(tile.place, tile.alternative)
			: nullptr;
}

TypedArray<Vector2i> TileMapLayer::get_used_cells() const {
	TypedArray<Vector2i> used;
	for (const auto &[place, tile] : cells) {
		used.push_back(place);
	}
	return used;
}
Rect2i TileMapLayer::get_used_rect() const {
	Rect2i used;
	for (const auto &[place, tile] : cells) {
		const Rect2i cell(place, Vector2i(1, 1));
		// The first cell replaces the empty rectangle; merging with it would always pull in the
		// origin. Cells (2, 3) and (4, 3) give position (2, 3) and size (3, 1).
		used = used.has_area() ? used.merge(cell) : cell;
	}
	return used;
}

PackedByteArray TileMapLayer::get_tile_map_data_as_array() const {
	PackedByteArray data;
	// Writes the low 16 bits, lower byte first: 300 becomes 44, 1 and -1 becomes 255, 255. Numbers
	// from -32768 to 32767 come back unchanged.
	const auto add = [&](int p_number) {
		data.push_back(uint8_t(p_number & 0xff));
		data.push_back(uint8_t(p_number >> 8 & 0xff));
	};
	// Two leading bytes, then twelve for each cell. A layer without cells gives an empty array,
	// not a lone header.
	if (!cells.empty()) {
		add(0);
	}
	for (const auto &[place, tile] : cells) {
		for (const int number : {place.x, place.y, tile.source, tile.place.x, tile.place.y, tile.alternative}) {
			add(number);
		}
	}
	return data;
}
void TileMapLayer::set_tile_map_data_from_array(const PackedByteArray &p_tile_map_layer_data) {
	constexpr int64_t FORM = 2, CELL = 12;
	const PackedByteArray &data = p_tile_map_layer_data;
	// Tested before the clear, so data of a wrong length leaves the cells as they were. Two cells
	// take 2 + 2 * 12 = 26 bytes, and 26 % 12 is 2.
	ERR_FAIL_COND(!data.is_empty() && data.size() % CELL != FORM);
	// The cast to int16_t brings the sign back: 255, 255 is 65535 as an int and -1 after it.
	const auto number_at = [&](int64_t p_byte) { return int16_t(data[p_byte] | data[p_byte + 1] << 8); };
	cells.clear();
	for (int64_t at = FORM; at < data.size(); at += CELL) {
		cells[Vector2i(number_at(at), number_at(at + 2))] = {
				number_at(at + 4), Vector2i(number_at(at + 6), number_at(at + 8)), number_at(at + 10)};
	}
}

void TileMapLayer::set_cells_terrain_connect(
		const TypedArray<Vector2i> &p_cells, int32_t p_terrain_set, int32_t p_terrain, bool p_ignore_empty_terrains) {
	const Ref<TileSet> set = get_tile_set();
	ERR_FAIL_COND(set.is_null());
	ERR_FAIL_INDEX(p_terrain_set, set->get_terrain_sets_count());
	Tile tile;
	// Stops at the first source that has a tile of this terrain. A negative terrain skips the
	// search.
	for (int i = 0; i < set->get_source_count() && p_terrain >= 0 && tile.source < 0; i++) {
		const int32_t id = set->get_source_id(i);
		const TileSetAtlasSource *sheet = Object::cast_to<TileSetAtlasSource>(set->get_source(id).ptr());
		if (sheet && sheet->find_terrain(p_terrain_set, p_terrain, tile.place, tile.alternative)) {
			tile.source = id;
		}
	}
	for (const Variant &cell : p_cells) {
		// If nothing was found, the source is still negative and set_cell erases the cells
		// instead. That is how terrain -1 clears them.
		set_cell(cell, tile.source, tile.place, tile.alternative);
	}
}
void TileMapLayer::set_cells_terrain_path(
		const TypedArray<Vector2i> &p_path, int32_t p_terrain_set, int32_t p_terrain, bool p_ignore_empty_terrains) {
	set_cells_terrain_connect(p_path, p_terrain_set, p_terrain, p_ignore_empty_terrains);
}

// ---- Places ----
//
// Tiles that aren't square stand in rows, and every second row is pushed aside by half a tile. A spot is a place in such
// rows, in tiles; the layout says which cell it is. All this is told for rows: with columns, x and y change places.

static Vector2 swapped(const Vector2 &p_place) { return Vector2(p_place.y, p_place.x); }

/// How far a row lies below the one before it, in tiles.
static double row_height(TileSet::TileShape p_shape) {
	// Isometric rows overlap by half a tile and hexagon rows by a quarter, where the slanted edges
	// interlock.
	return p_shape == TileSet::TILE_SHAPE_ISOMETRIC ? 0.5 : p_shape == TileSet::TILE_SHAPE_HEXAGON ? 0.75 : 1.0;
}
/// The layout as it reads once x and y have changed places.
static TileSet::TileLayout turned(TileSet::TileLayout p_layout) {
	// Only the stairs and diamonds have a direction to exchange; the stacked layouts read the same
	// both ways.
	switch (p_layout) {
		case TileSet::TILE_LAYOUT_STAIRS_RIGHT: return TileSet::TILE_LAYOUT_STAIRS_DOWN;
		case TileSet::TILE_LAYOUT_STAIRS_DOWN: return TileSet::TILE_LAYOUT_STAIRS_RIGHT;
		case TileSet::TILE_LAYOUT_DIAMOND_RIGHT: return TileSet::TILE_LAYOUT_DIAMOND_DOWN;
		case TileSet::TILE_LAYOUT_DIAMOND_DOWN: return TileSet::TILE_LAYOUT_DIAMOND_RIGHT;
		default: return p_layout;
	}
}
/// Half a tile for the rows that are pushed aside.
static double push_of(double p_row, TileSet::TileLayout p_layout) {
	// Stacked pushes the odd rows, Stacked Offset the even ones. posmod keeps this right above the
	// origin: row -1 gives 1 and counts as odd, where % would give -1.
	return (Math::posmod(int64_t(p_row), int64_t(2)) == 1) != (p_layout == TileSet::TILE_LAYOUT_STACKED_OFFSET) ? 0.5
																												: 0.0;
}
static Vector2 spot_of(const Vector2 &p_cell, TileSet::TileLayout p_layout) {
	const double x = p_cell.x, y = p_cell.y;
	// In the stairs and diamonds too, a spot has a half in x just when its row is odd.
	// local_to_map relies on this when it tries rows with push_of.
	switch (p_layout) {
		case TileSet::TILE_LAYOUT_STAIRS_RIGHT: return Vector2(x + y / 2, y);
		case TileSet::TILE_LAYOUT_STAIRS_DOWN: return Vector2(x / 2, y * 2 + x);
		case TileSet::TILE_LAYOUT_DIAMOND_RIGHT: return Vector2((x + y) / 2, y - x);
		case TileSet::TILE_LAYOUT_DIAMOND_DOWN: return Vector2((x - y) / 2, y + x);
		default: return Vector2(x + push_of(y, p_layout), y);
	}
}
static Vector2 cell_of(const Vector2 &p_spot, TileSet::TileLayout p_layout) {
	const double x = p_spot.x, y = p_spot.y;
	// Each case undoes its twin in spot_of. With Diamond Down, cell (2, 1) has spot (0.5, 3), and
	// back again 0.5 + 1.5 = 2 and 1.5 - 0.5 = 1.
	switch (p_layout) {
		case TileSet::TILE_LAYOUT_STAIRS_RIGHT: return Vector2(x - y / 2, y);
		case TileSet::TILE_LAYOUT_STAIRS_DOWN: return Vector2(x * 2, y / 2 - x);
		case TileSet::TILE_LAYOUT_DIAMOND_RIGHT: return Vector2(x - y / 2, x + y / 2);
		case TileSet::TILE_LAYOUT_DIAMOND_DOWN: return Vector2(x + y / 2, y / 2 - x);
		default: return Vector2(x - push_of(y, p_layout), y);
	}
}
/// How far out something lies in a tile of this form, whose edge is at 1.
static double outness(const Vector2 &p_from_middle, TileSet::TileShape p_shape) {
	// Doubled, so that the edge half a tile from the middle comes to 1. A hexagon has upright
	// sides at x = 1 and slanted ones from its tip (0, 1) to its corner (1, 0.5).
	const double x = std::abs(p_from_middle.x) * 2, y = std::abs(p_from_middle.y) * 2;
	switch (p_shape) {
		case TileSet::TILE_SHAPE_ISOMETRIC: return x + y;
		case TileSet::TILE_SHAPE_HEXAGON: return MAX(x, y + x / 2);
		default: return MAX(x, y);
	}
}

Vector2 TileMapLayer::map_to_local(const Vector2i &p_map_position) const {
	const Ref<TileSet> set = get_tile_set();
	ERR_FAIL_COND_V(set.is_null(), Vector2());
	Vector2 place = p_map_position;
	if (set->get_tile_shape() != TileSet::TILE_SHAPE_SQUARE) {
		const Vector2 row(1, row_height(set->get_tile_shape()));
		// For columns, the cell is swapped, placed as if in rows, and swapped back after the row
		// height is applied. An isometric Stacked cell (1, 1) has spot (1.5, 1) and place (1.5,
		// 0.5); tiles of 64 by 32 then put its middle at (128, 32).
		place = set->get_tile_offset_axis() == TileSet::TILE_OFFSET_AXIS_HORIZONTAL
				? spot_of(place, set->get_tile_layout()) * row
				: swapped(spot_of(swapped(place), turned(set->get_tile_layout())) * row);
	}
	return (place + Vector2(0.5, 0.5)) * Vector2(set->get_tile_size());
}

Vector2i TileMapLayer::local_to_map(const Vector2 &p_local_position) const {
	const Ref<TileSet> set = get_tile_set();
	ERR_FAIL_COND_V(set.is_null(), Vector2i());
	Vector2 place = p_local_position / Vector2(set->get_tile_size());
	const TileSet::TileShape shape = set->get_tile_shape();
	if (shape == TileSet::TILE_SHAPE_SQUARE) {
		// floor, not a plain cast: with tiles of 16, x = -3 belongs to cell -1, but a cast would
		// cut -0.19 to 0.
		return Vector2i(place.floor());
	}
	const bool in_rows = set->get_tile_offset_axis() == TileSet::TILE_OFFSET_AXIS_HORIZONTAL;
	const TileSet::TileLayout layout = in_rows ? set->get_tile_layout() : turned(set->get_tile_layout());
	// Takes off the half tile that map_to_local adds, so whole spots lie on the middles of tiles.
	place = (in_rows ? place : swapped(place)) - Vector2(0.5, 0.5);
	const double height = row_height(shape);
	Vector2 nearest;
	double least = INFINITY;
	// Rows overlap, so the nearest row alone may not hold the point. The rows on both sides are
	// tried as well, each with its nearest column, and the tile in which the point lies least far
	// out wins.
	const double middle = std::round(place.y / height);
	for (double row = middle - 1; row <= middle + 1; row++) {
		const double push = push_of(row, layout);
		const Vector2 spot(std::round(place.x - push) + push, row);
		if (const double out = outness(place - spot * Vector2(1, height), shape); out < least) {
			least = out;
			nearest = spot;
		}
	}
	const Vector2 cell = cell_of(nearest, layout);
	// Rounded first, since the conversion to Vector2i cuts off fractions and a tiny error could
	// cost a whole cell.
	return Vector2i((in_rows ? cell : swapped(cell)).round());
}

TypedArray<Vector2i> TileMapLayer::get_surrounding_cells(const Vector2i &p_coords) {
	const Ref<TileSet> set = get_tile_set();
	ERR_FAIL_COND_V(set.is_null(), TypedArray<Vector2i>());
	const TileSet::TileShape shape = set->get_tile_shape();
	// real_t because the braces below don't accept a narrowing from double.
	const real_t height = row_height(shape);
	std::vector<Vector2> ways;
	if (shape == TileSet::TILE_SHAPE_SQUARE) {
		ways = {{1, 0}, {0, 1}, {-1, 0}, {0, -1}};
	} else if (shape == TileSet::TILE_SHAPE_ISOMETRIC) {
		ways = {{0.5, 0.5}, {-0.5, 0.5}, {-0.5, -0.5}, {0.5, -0.5}};
	} else {
		ways = {{1, 0}, {0.5, height}, {-0.5, height}, {-1, 0}, {-0.5, -height}, {0.5, -height}};
	}
	const bool in_rows = set->get_tile_offset_axis() == TileSet::TILE_OFFSET_AXIS_HORIZONTAL;
	TypedArray<Vector2i> around;
	for (const Vector2 &way : ways) {
		// Steps from the middle of the cell to the middle of each neighbour and asks which cell
		// lies there, so no layout needs its own table. The steps start at the right or lower
		// right and run clockwise for rows; swapping them for columns reverses the turn.
		around.push_back(
				local_to_map(map_to_local(p_coords) + (in_rows ? way : swapped(way)) * Vector2(set->get_tile_size())));
	}
	return around;
}

void TileMapLayer::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_cell", "coords", "source_id", "atlas_coords", "alternative_tile"),
			&TileMapLayer::set_cell, DEFVAL(-1), DEFVAL(Vector2i(-1, -1)), DEFVAL(0));
	BIND_METHOD(erase_cell, "coords");
	BIND_METHOD(clear);
	BIND_METHOD(get_cell_source_id, "coords");
	BIND_METHOD(get_cell_atlas_coords, "coords");
	BIND_METHOD(get_cell_alternative_tile, "coords");
	BIND_METHOD(get_cell_tile_data, "coords");
	BIND_METHOD(get_used_cells);
	BIND_METHOD(get_used_rect);
	ClassDB::bind_method(
			D_METHOD("set_cells_terrain_connect", "cells", "terrain_set", "terrain", "ignore_empty_terrains"),
			&TileMapLayer::set_cells_terrain_connect, DEFVAL(true));
	ClassDB::bind_method(D_METHOD("set_cells_terrain_path", "path", "terrain_set", "terrain", "ignore_empty_terrains"),
			&TileMapLayer::set_cells_terrain_path, DEFVAL(true));
	BIND_METHOD(map_to_local, "map_position");
	BIND_METHOD(local_to_map, "local_position");
	BIND_METHOD(get_surrounding_cells, "coords");
	BIND_VALUE(tile_set, PROPERTY_HINT_RESOURCE_TYPE, "TileSet");
	// Saved with the scene but not shown in the inspector.
	BIND_PROPERTY(tile_map_data, set_tile_map_data_from_array, get_tile_map_data_as_array, PROPERTY_HINT_NONE, "",
			PROPERTY_USAGE_NO_EDITOR);
}

} // namespace godot
