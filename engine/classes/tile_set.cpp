// The tiles that layers are laid with.
#include <godot_cpp/classes/tile_set.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/tile_set_source.hpp>
#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>

// Holds the sources that tiles come from, the grid's form, and the names of custom data layers and
// terrains. Sources live in a map by id, and each keeps a plain pointer back to its set;
// add_source sets it and the destructor clears it. TileData climbs along that pointer to turn a
// layer name into an index. TileMapLayer reads shape, layout and axis for its geometry, and walks
// the sources by index to find a terrain.
ENGINE_CLASS(TileSet)

namespace godot {

TileSet::~TileSet() {
	for (const auto &[id, source] : sources) {
		// Others may still hold a reference to a source after the set is gone, so its pointer back
		// must not be left dangling.
		Object::cast_to<TileSetSource>(source.ptr())->tile_set = nullptr;
	}
}

// ---- Sources ----

int32_t TileSet::add_source(const Ref<TileSetSource> &p_source, int32_t p_atlas_source_id_override) {
	ERR_FAIL_COND_V(p_source.is_null(), -1);
	// Passes for the default -1, because stored ids start at 0. An id that is asked for but taken
	// fails instead of replacing its source.
	ERR_FAIL_COND_V(has_source(p_atlas_source_id_override), -1);
	int32_t id = MAX(p_atlas_source_id_override, 0);
	// Runs only when no id was asked for, and finds the lowest free one: with 0, 1 and 3 taken, it
	// gives 2.
	while (has_source(id)) {
		id++;
	}
	sources[id] = p_source;
	// A plain pointer: a counted reference back would make set and source keep each other alive.
	p_source->tile_set = this;
	return id;
}
Ref<TileSetSource> TileSet::get_source(int32_t p_source_id) const {
	const auto found = sources.find(p_source_id);
	// An unknown id is reported as an error, so callers that merely want to know ask has_source.
	ERR_FAIL_COND_V_MSG(
			found == sources.end(), nullptr, "No TileSet atlas source with id " + String::num_int64(p_source_id) + ".");
	return found->second;
}
int32_t TileSet::get_source_id(int32_t p_index) const {
	ERR_FAIL_INDEX_V(p_index, get_source_count(), -1);
	// The index counts entries and isn't an id: a set with the ids 0 and 3 has the indexes 0 and
	// 1. Loops over all sources go through here.
	return std::next(sources.begin(), p_index)->first;
}

// ---- Custom data ----

void TileSet::add_custom_data_layer(int32_t p_to_position) { data_layers.emplace_back(); }
void TileSet::set_custom_data_layer_name(int32_t p_layer_index, const String &p_layer_name) {
	ERR_FAIL_INDEX(p_layer_index, get_custom_data_layers_count());
	data_layers[p_layer_index] = p_layer_name;
}
String TileSet::get_custom_data_layer_name(int32_t p_layer_index) const {
	ERR_FAIL_INDEX_V(p_layer_index, get_custom_data_layers_count(), "");
	return data_layers[p_layer_index];
}
int32_t TileSet::get_custom_data_layer_by_name(const String &p_layer_name) const {
	// If two layers share a name, the first one answers. An unknown name is no error here;
	// TileData::layer_named reports it for the tiles.
	const auto found = std::find(data_layers.begin(), data_layers.end(), p_layer_name);
	return found == data_layers.end() ? -1 : int32_t(found - data_layers.begin());
}
bool TileSet::has_custom_data_layer_by_name(const String &p_layer_name) const {
	return get_custom_data_layer_by_name(p_layer_name) >= 0;
}

// ---- Terrains ----

void TileSet::add_terrain(int32_t p_terrain_set, int32_t p_to_position) {
	ERR_FAIL_INDEX(p_terrain_set, get_terrain_sets_count());
	terrains[p_terrain_set].emplace_back();
}
int32_t TileSet::get_terrains_count(int32_t p_terrain_set) const {
	// An unknown set gives -1, not 0, and the name methods below lean on it: with a count of -1 no
	// index is valid, so their single check covers the set as well as the terrain.
	ERR_FAIL_INDEX_V(p_terrain_set, get_terrain_sets_count(), -1);
	return int32_t(terrains[p_terrain_set].size());
}
void TileSet::set_terrain_name(int32_t p_terrain_set, int32_t p_terrain_index, const String &p_name) {
	ERR_FAIL_INDEX(p_terrain_index, get_terrains_count(p_terrain_set));
	terrains[p_terrain_set][p_terrain_index] = p_name;
}
String TileSet::get_terrain_name(int32_t p_terrain_set, int32_t p_terrain_index) const {
	ERR_FAIL_INDEX_V(p_terrain_index, get_terrains_count(p_terrain_set), "");
	return terrains[p_terrain_set][p_terrain_index];
}

void TileSet::_bind_methods() {
	// As with every enum hint, the names are numbered from 0 and have to follow the order of the
	// constants bound at the end. TileMapLayer picks its geometry by these values.
	BIND_VALUE(tile_shape, PROPERTY_HINT_ENUM, "Square,Isometric,Half-Offset Square,Hexagon");
	BIND_VALUE(tile_layout, PROPERTY_HINT_ENUM,
			"Stacked,Stacked Offset,Stairs Right,Stairs Down,Diamond Right,Diamond Down");
	BIND_VALUE(tile_offset_axis, PROPERTY_HINT_ENUM, "Horizontal Offset,Vertical Offset");
	BIND_VALUE(tile_size);
	ClassDB::bind_method(
			D_METHOD("add_source", "source", "atlas_source_id_override"), &TileSet::add_source, DEFVAL(-1));
	BIND_METHOD(has_source, "source_id");
	BIND_METHOD(get_source, "source_id");
	BIND_METHOD(get_source_count);
	BIND_METHOD(get_source_id, "index");
	ClassDB::bind_method(D_METHOD("add_custom_data_layer", "to_position"), &TileSet::add_custom_data_layer, DEFVAL(-1));
	BIND_METHOD(get_custom_data_layers_count);
	BIND_METHOD(set_custom_data_layer_name, "layer_index", "layer_name");
	BIND_METHOD(get_custom_data_layer_name, "layer_index");
	BIND_METHOD(get_custom_data_layer_by_name, "layer_name");
	BIND_METHOD(has_custom_data_layer_by_name, "layer_name");
	ClassDB::bind_method(D_METHOD("add_physics_layer", "to_position"), &TileSet::add_physics_layer, DEFVAL(-1));
	BIND_METHOD(get_physics_layers_count);
	ClassDB::bind_method(D_METHOD("add_terrain_set", "to_position"), &TileSet::add_terrain_set, DEFVAL(-1));
	BIND_METHOD(get_terrain_sets_count);
	ClassDB::bind_method(D_METHOD("add_terrain", "terrain_set", "to_position"), &TileSet::add_terrain, DEFVAL(-1));
	BIND_METHOD(get_terrains_count, "terrain_set");
	BIND_METHOD(set_terrain_name, "terrain_set", "terrain_index", "name");
	BIND_METHOD(get_terrain_name, "terrain_set", "terrain_index");
	BIND_ENUM_CONSTANT(TILE_SHAPE_SQUARE);
	BIND_ENUM_CONSTANT(TILE_SHAPE_ISOMETRIC);
	BIND_ENUM_CONSTANT(TILE_SHAPE_HALF_OFFSET_SQUARE);
	BIND_ENUM_CONSTANT(TILE_SHAPE_HEXAGON);
	BIND_ENUM_CONSTANT(TILE_LAYOUT_STACKED);
	BIND_ENUM_CONSTANT(TILE_LAYOUT_STACKED_OFFSET);
	BIND_ENUM_CONSTANT(TILE_LAYOUT_STAIRS_RIGHT);
	BIND_ENUM_CONSTANT(TILE_LAYOUT_STAIRS_DOWN);
	BIND_ENUM_CONSTANT(TILE_LAYOUT_DIAMOND_RIGHT);
	BIND_ENUM_CONSTANT(TILE_LAYOUT_DIAMOND_DOWN);
	BIND_ENUM_CONSTANT(TILE_OFFSET_AXIS_HORIZONTAL);
	BIND_ENUM_CONSTANT(TILE_OFFSET_AXIS_VERTICAL);
}

} // namespace godot
