// Cells, each with a tile of the layer's set or none. The set's form and layout say where a cell lies.
#pragma once

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/core/stored_values.hpp>

#include <map>

namespace godot {

class TileData;
class TileSet;

class TileMapLayer : public Node2D {
	GDCLASS(TileMapLayer, Node2D)

public:
	/// A source below 0 empties the cell.
	void set_cell(const Vector2i &p_coords, int32_t p_source_id = -1, const Vector2i &p_atlas_coords = Vector2i(-1, -1),
			int32_t p_alternative_tile = 0);
	void erase_cell(const Vector2i &p_coords);
	void clear() { cells.clear(); }
	/// -1 for an empty cell.
	int32_t get_cell_source_id(const Vector2i &p_coords) const;
	Vector2i get_cell_atlas_coords(const Vector2i &p_coords) const;
	int32_t get_cell_alternative_tile(const Vector2i &p_coords) const;
	/// Null for an empty cell.
	TileData *get_cell_tile_data(const Vector2i &p_coords) const;
	TypedArray<Vector2i> get_used_cells() const;
	/// The smallest one around all cells with tiles.
	Rect2i get_used_rect() const;

	/// Lays the first tile of that terrain; the joints between cells aren't looked at. Terrain -1 empties the cells.
	void set_cells_terrain_connect(const TypedArray<Vector2i> &p_cells, int32_t p_terrain_set, int32_t p_terrain,
			bool p_ignore_empty_terrains = true);
	void set_cells_terrain_path(const TypedArray<Vector2i> &p_path, int32_t p_terrain_set, int32_t p_terrain,
			bool p_ignore_empty_terrains = true);

	/// The middle of the cell.
	Vector2 map_to_local(const Vector2i &p_map_position) const;
	Vector2i local_to_map(const Vector2 &p_local_position) const;
	/// The cells that share an edge with this one.
	TypedArray<Vector2i> get_surrounding_cells(const Vector2i &p_coords);

	ENGINE_RESOURCE(TileSet, tile_set)

	/// All cells as a scene's file keeps them: a number for the form, then 12 bytes a cell.
	void set_tile_map_data_from_array(const PackedByteArray &p_tile_map_layer_data);
	PackedByteArray get_tile_map_data_as_array() const;

protected:
	static void _bind_methods();

private:
	struct Tile {
		int32_t source = -1;
		Vector2i place = Vector2i(-1, -1);
		int32_t alternative = -1;
	};
	std::map<Vector2i, Tile> cells;

	Tile tile_at(const Vector2i &p_coords) const;
};

} // namespace godot
