// Cells in rows and columns, each with a tile of the layer's set or none.
#include <godot_cpp/classes/tile_map_layer.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/tile_set.hpp>
#include <godot_cpp/core/error_macros.hpp>

ENGINE_CLASS(TileMapLayer)

namespace godot {

ENGINE_RESOURCE_ACCESS(TileMapLayer, TileSet, tile_set)

void TileMapLayer::set_cell(
		const Vector2i &p_coords, int32_t p_source_id, const Vector2i &p_atlas_coords, int32_t p_alternative_tile) {
	if (p_source_id < 0) {
		erase_cell(p_coords);
	} else {
		cells[p_coords] = p_source_id;
	}
}
void TileMapLayer::erase_cell(const Vector2i &p_coords) { cells.erase(p_coords); }

int32_t TileMapLayer::get_cell_source_id(const Vector2i &p_coords) const {
	const auto cell = cells.find(p_coords);
	return cell == cells.end() ? -1 : cell->second;
}

Rect2i TileMapLayer::get_used_rect() const {
	Rect2i used;
	for (const auto &[place, source] : cells) {
		const Rect2i cell(place, Vector2i(1, 1));
		used = used.has_area() ? used.merge(cell) : cell;
	}
	return used;
}

Vector2 TileMapLayer::map_to_local(const Vector2i &p_map_position) const {
	ERR_FAIL_COND_V(get_tile_set().is_null(), Vector2());
	return (Vector2(p_map_position) + Vector2(0.5, 0.5)) * Vector2(get_tile_set()->get_tile_size());
}
Vector2i TileMapLayer::local_to_map(const Vector2 &p_local_position) const {
	ERR_FAIL_COND_V(get_tile_set().is_null(), Vector2i());
	return Vector2i((p_local_position / Vector2(get_tile_set()->get_tile_size())).floor());
}

void TileMapLayer::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_cell", "coords", "source_id", "atlas_coords", "alternative_tile"),
			&TileMapLayer::set_cell, DEFVAL(-1), DEFVAL(Vector2i(-1, -1)), DEFVAL(0));
	BIND_METHOD(erase_cell, "coords");
	BIND_METHOD(get_cell_source_id, "coords");
	BIND_METHOD(get_used_rect);
	BIND_METHOD(map_to_local, "map_position");
	BIND_METHOD(local_to_map, "local_position");
	BIND_VALUE(tile_set, PROPERTY_HINT_RESOURCE_TYPE, "TileSet");
}

} // namespace godot
