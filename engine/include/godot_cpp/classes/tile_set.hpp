// The tiles that layers are laid with: their form and size, the sheets they stand on, and what can be said of each.
#pragma once

#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/core/stored_values.hpp>

#include <map>
#include <vector>

namespace godot {

// Declares the resource that tile layers draw on. Sources are kept in a map by number, while data
// layers and terrain sets are vectors in which the position is the number. Physics layers are only
// counted. The set holds names and counts; the custom data, polygons and terrain of a single tile
// are kept in the TileData objects of its source.
class TileSetSource;

class TileSet : public Resource {
	GDCLASS(TileSet, Resource)

public:
	enum TileShape {
		TILE_SHAPE_SQUARE,
		TILE_SHAPE_ISOMETRIC,
		TILE_SHAPE_HALF_OFFSET_SQUARE,
		TILE_SHAPE_HEXAGON,
	};
	enum TileLayout {
		TILE_LAYOUT_STACKED,
		TILE_LAYOUT_STACKED_OFFSET,
		TILE_LAYOUT_STAIRS_RIGHT,
		TILE_LAYOUT_STAIRS_DOWN,
		TILE_LAYOUT_DIAMOND_RIGHT,
		TILE_LAYOUT_DIAMOND_DOWN,
	};
	enum TileOffsetAxis { TILE_OFFSET_AXIS_HORIZONTAL, TILE_OFFSET_AXIS_VERTICAL };

	// The set holds its sources by Ref, but a source points back with a plain pointer that keeps
	// nothing alive. A source can outlive the set, so that pointer must not be used after this
	// runs.
	~TileSet() override;

	ENGINE_VALUE(TileShape, tile_shape, TILE_SHAPE_SQUARE)
	ENGINE_VALUE(TileLayout, tile_layout, TILE_LAYOUT_STACKED)
	ENGINE_VALUE(TileOffsetAxis, tile_offset_axis, TILE_OFFSET_AXIS_HORIZONTAL)
	ENGINE_VALUE(Vector2i, tile_size, 16, 16)

	/// Answers the source's number.
	int32_t add_source(const Ref<TileSetSource> &p_source, int32_t p_atlas_source_id_override = -1);
	bool has_source(int32_t p_source_id) const { return sources.count(p_source_id); }
	/// Null, with an error, when there is none.
	Ref<TileSetSource> get_source(int32_t p_source_id) const;
	int32_t get_source_count() const { return int32_t(sources.size()); }
	// Takes an index from 0 to get_source_count() - 1, not a source's number. Numbers are map keys
	// and may have gaps: two sources could be 3 and 7.
	int32_t get_source_id(int32_t p_index) const;

	void add_custom_data_layer(int32_t p_to_position = -1);
	int32_t get_custom_data_layers_count() const { return int32_t(data_layers.size()); }
	void set_custom_data_layer_name(int32_t p_layer_index, const String &p_layer_name);
	String get_custom_data_layer_name(int32_t p_layer_index) const;
	/// -1 when there is none.
	int32_t get_custom_data_layer_by_name(const String &p_layer_name) const;
	bool has_custom_data_layer_by_name(const String &p_layer_name) const;

	// A layer has no properties of its own here, so a count is enough: the first call makes layer
	// 0, the second layer 1.
	void add_physics_layer(int32_t p_to_position = -1) { physics_layers++; }
	int32_t get_physics_layers_count() const { return physics_layers; }

	// The new set starts with an empty list of names, so its terrain count is 0 until
	// add_terrain() is called with its number.
	void add_terrain_set(int32_t p_to_position = -1) { terrains.emplace_back(); }
	int32_t get_terrain_sets_count() const { return int32_t(terrains.size()); }
	void add_terrain(int32_t p_terrain_set, int32_t p_to_position = -1);
	int32_t get_terrains_count(int32_t p_terrain_set) const;
	void set_terrain_name(int32_t p_terrain_set, int32_t p_terrain_index, const String &p_name);
	String get_terrain_name(int32_t p_terrain_set, int32_t p_terrain_index) const;

protected:
	static void _bind_methods();

private:
	// Ref<Resource> needs only the included base, as TileSetSource is just forward declared.
	// Handing one out as a TileSetSource takes a cast.
	std::map<int32_t, Ref<Resource>> sources;
	std::vector<String> data_layers;
	int32_t physics_layers = 0;
	/// The names of each set's terrains.
	std::vector<std::vector<String>> terrains;
};

} // namespace godot

// These follow the class because a nested enum can be named from outside only once the class is
// complete.
VARIANT_ENUM_CAST(TileSet::TileShape);
VARIANT_ENUM_CAST(TileSet::TileLayout);
VARIANT_ENUM_CAST(TileSet::TileOffsetAxis);
