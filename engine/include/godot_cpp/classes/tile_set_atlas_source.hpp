// A sheet of tiles, each at its place in rows and columns, and with variants of it.
#pragma once

#include <godot_cpp/classes/tile_set_source.hpp>
#include <godot_cpp/core/stored_values.hpp>

#include <map>

namespace godot {

class Texture2D;
class TileData;

class TileSetAtlasSource : public TileSetSource {
	GDCLASS(TileSetAtlasSource, TileSetSource)

	/// By place and variant; 0 is the tile itself.
	std::map<std::pair<Vector2i, int32_t>, TileData *> tiles;

	void add(const Vector2i &p_atlas_coords, int32_t p_alternative_tile);

public:
	~TileSetAtlasSource() override;

	ENGINE_RESOURCE(Texture2D, texture)
	ENGINE_VALUE(Vector2i, texture_region_size, 16, 16)

	void create_tile(const Vector2i &p_atlas_coords, const Vector2i &p_size = Vector2i(1, 1));
	/// Answers the variant's number.
	int32_t create_alternative_tile(const Vector2i &p_atlas_coords, int32_t p_alternative_id_override = -1);
	/// Null, with an error, when there is no such tile.
	TileData *get_tile_data(const Vector2i &p_atlas_coords, int32_t p_alternative_tile) const;
	bool has_tile(const Vector2i &p_atlas_coords) const override { return has_alternative_tile(p_atlas_coords, 0); }
	bool has_alternative_tile(const Vector2i &p_atlas_coords, int32_t p_alternative_tile) const override;

	/// The first tile of this terrain.
	bool find_terrain(int32_t p_terrain_set, int32_t p_terrain, Vector2i &r_atlas_coords, int32_t &r_alternative) const;

protected:
	static void _bind_methods();
};

} // namespace godot
