// Where the tiles of a set come from.
#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace godot {

class TileSet;

class TileSetSource : public Resource {
	GDCLASS(TileSetSource, Resource)

	friend class TileSet;
	/// The set that it belongs to.
	const TileSet *tile_set = nullptr;

public:
	const TileSet *get_tile_set() const { return tile_set; }
	virtual bool has_tile(const Vector2i &p_atlas_coords) const { return false; }
	virtual bool has_alternative_tile(const Vector2i &p_atlas_coords, int32_t p_alternative_tile) const {
		return false;
	}

protected:
	static void _bind_methods();
};

} // namespace godot
