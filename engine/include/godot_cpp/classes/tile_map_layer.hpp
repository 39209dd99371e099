// Cells in rows and columns, each with a tile of the layer's set or none.
#pragma once

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/core/stored_values.hpp>

#include <map>

namespace godot {

class TileSet;

class TileMapLayer : public Node2D {
	GDCLASS(TileMapLayer, Node2D)

public:
	/// A source below 0 empties the cell.
	void set_cell(const Vector2i &p_coords, int32_t p_source_id = -1, const Vector2i &p_atlas_coords = Vector2i(-1, -1),
			int32_t p_alternative_tile = 0);
	void erase_cell(const Vector2i &p_coords);
	/// -1 for an empty cell.
	int32_t get_cell_source_id(const Vector2i &p_coords) const;
	/// The smallest one around all cells with tiles.
	Rect2i get_used_rect() const;
	/// The middle of the cell.
	Vector2 map_to_local(const Vector2i &p_map_position) const;
	Vector2i local_to_map(const Vector2 &p_local_position) const;

	ENGINE_RESOURCE(TileSet, tile_set)

protected:
	static void _bind_methods();

private:
	/// The source of each tile.
	std::map<Vector2i, int32_t> cells;
};

} // namespace godot
