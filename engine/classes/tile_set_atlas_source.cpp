// A sheet of tiles.
#include <godot_cpp/classes/tile_set_atlas_source.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/texture2d.hpp>
#include <godot_cpp/classes/tile_data.hpp>
#include <godot_cpp/core/error_macros.hpp>

// Owns the tiles of one sheet, in a map keyed by place in the sheet and alternative number. Number
// 0 is the tile itself, made by create_tile; further versions come from create_alternative_tile
// and need that tile first. Both check for duplicates and then call add, which makes the TileData
// and links it back to this source.
ENGINE_CLASS(TileSetAtlasSource)

namespace godot {

ENGINE_RESOURCE_ACCESS(TileSetAtlasSource, Texture2D, texture)

TileSetAtlasSource::~TileSetAtlasSource() {
	for (const auto &[place, tile] : tiles) {
		// The map holds raw pointers, so the tiles are freed here, and every pointer from
		// get_tile_data ends with the sheet.
		memdelete(tile);
	}
}

void TileSetAtlasSource::add(const Vector2i &p_atlas_coords, int32_t p_alternative_tile) {
	TileData *tile = memnew(TileData);
	// Without this link the tile couldn't reach the TileSet to look up custom data by layer name.
	tile->source = this;
	// Would drop an existing tile without freeing it, so callers make sure that the key is free.
	tiles[{p_atlas_coords, p_alternative_tile}] = tile;
}

void TileSetAtlasSource::create_tile(const Vector2i &p_atlas_coords, const Vector2i &p_size) {
	ERR_FAIL_COND_MSG(has_tile(p_atlas_coords),
			"Cannot create tile. The tile is outside the texture or tiles are "
			"already present in the space the tile would cover.");
	add(p_atlas_coords, 0);
}
int32_t TileSetAtlasSource::create_alternative_tile(const Vector2i &p_atlas_coords, int32_t p_alternative_id_override) {
	ERR_FAIL_COND_V(!has_tile(p_atlas_coords), -1);
	int32_t number = MAX(p_alternative_id_override, 1);
	// Searches only if no number was given: with 1 and 2 taken, the next is 3. A given number that
	// is taken fails below. 0 is raised to 1, as it stands for the tile itself.
	while (p_alternative_id_override < 0 && has_alternative_tile(p_atlas_coords, number)) {
		number++;
	}
	ERR_FAIL_COND_V(has_alternative_tile(p_atlas_coords, number), -1);
	add(p_atlas_coords, number);
	return number;
}

TileData *TileSetAtlasSource::get_tile_data(const Vector2i &p_atlas_coords, int32_t p_alternative_tile) const {
	const auto found = tiles.find({p_atlas_coords, p_alternative_tile});
	ERR_FAIL_COND_V_MSG(found == tiles.end(), nullptr,
			"The TileSetAtlasSource atlas has no tile at " + String(Variant(p_atlas_coords)) + ".");
	return found->second;
}
bool TileSetAtlasSource::has_alternative_tile(const Vector2i &p_atlas_coords, int32_t p_alternative_tile) const {
	return tiles.count({p_atlas_coords, p_alternative_tile});
}

bool TileSetAtlasSource::find_terrain(
		int32_t p_terrain_set, int32_t p_terrain, Vector2i &r_atlas_coords, int32_t &r_alternative) const {
	// The first match in the map's order wins. The results are written only on success, so a
	// caller's defaults survive a failed search.
	for (const auto &[place, tile] : tiles) {
		if (tile->get_terrain_set() == p_terrain_set && tile->get_terrain() == p_terrain) {
			r_atlas_coords = place.first;
			r_alternative = place.second;
			return true;
		}
	}
	return false;
}

void TileSetAtlasSource::_bind_methods() {
	BIND_VALUE(texture, PROPERTY_HINT_RESOURCE_TYPE, "Texture2D");
	BIND_VALUE(texture_region_size);
	ClassDB::bind_method(
			D_METHOD("create_tile", "atlas_coords", "size"), &TileSetAtlasSource::create_tile, DEFVAL(Vector2i(1, 1)));
	ClassDB::bind_method(D_METHOD("create_alternative_tile", "atlas_coords", "alternative_id_override"),
			&TileSetAtlasSource::create_alternative_tile, DEFVAL(-1));
	BIND_METHOD(get_tile_data, "atlas_coords", "alternative_tile");
}

} // namespace godot
