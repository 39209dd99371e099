// What one tile of a sheet knows of itself.
#include <godot_cpp/classes/tile_data.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/tile_set.hpp>
#include <godot_cpp/classes/tile_set_atlas_source.hpp>
#include <godot_cpp/core/error_macros.hpp>

// Stores what belongs to one tile: its terrain, its custom values and its collision polygons, the
// last two in maps keyed by layer. Access by name goes through layer_named, which climbs from the
// tile to its source and on to the TileSet, where the names are kept; access by id needs neither.
// A layer without an entry reads as a null Variant or as no polygons.
ENGINE_CLASS(TileData)

namespace godot {

// A tile without a source, or a source without a set, ends in the same error and -1 as an unknown
// name.
int32_t TileData::layer_named(const String &p_name) const {
	const TileSet *set = source ? source->get_tile_set() : nullptr;
	const int32_t layer = set ? set->get_custom_data_layer_by_name(p_name) : -1;
	ERR_FAIL_COND_V_MSG(layer < 0, -1, "TileSet has no layer with name: " + p_name);
	return layer;
}

void TileData::set_custom_data(const String &p_layer_name, const Variant &p_value) {
	if (const int32_t layer = layer_named(p_layer_name); layer >= 0) {
		custom_data[layer] = p_value;
	}
}
Variant TileData::get_custom_data(const String &p_layer_name) const {
	const int32_t layer = layer_named(p_layer_name);
	return layer < 0 ? Variant() : get_custom_data_by_layer_id(layer);
}
void TileData::set_custom_data_by_layer_id(int32_t p_layer_id, const Variant &p_value) {
	// The map takes any id, so a value can be stored before the set has that layer.
	custom_data[p_layer_id] = p_value;
}
Variant TileData::get_custom_data_by_layer_id(int32_t p_layer_id) const {
	const auto found = custom_data.find(p_layer_id);
	return found == custom_data.end() ? Variant() : found->second;
}

void TileData::add_collision_polygon(int32_t p_layer_id) { polygons[p_layer_id].emplace_back(); }
int32_t TileData::get_collision_polygons_count(int32_t p_layer_id) const {
	const auto found = polygons.find(p_layer_id);
	return found == polygons.end() ? 0 : int32_t(found->second.size());
}
void TileData::set_collision_polygon_points(int32_t p_layer_id, int32_t p_polygon, const PackedVector2Array &p_points) {
	// The count is 0 for a layer without polygons, so there every index fails:
	// add_collision_polygon has to come first.
	ERR_FAIL_INDEX(p_polygon, get_collision_polygons_count(p_layer_id));
	polygons[p_layer_id][p_polygon] = p_points;
}
PackedVector2Array TileData::get_collision_polygon_points(int32_t p_layer_id, int32_t p_polygon) const {
	ERR_FAIL_INDEX_V(p_polygon, get_collision_polygons_count(p_layer_id), PackedVector2Array());
	// The layer surely has an entry here, since an index can't pass the check with a count of 0.
	return polygons.at(p_layer_id)[p_polygon];
}

void TileData::_bind_methods() {
	BIND_VALUE(terrain_set);
	BIND_VALUE(terrain);
	BIND_METHOD(set_custom_data, "layer_name", "value");
	BIND_METHOD(get_custom_data, "layer_name");
	BIND_METHOD(set_custom_data_by_layer_id, "layer_id", "value");
	BIND_METHOD(get_custom_data_by_layer_id, "layer_id");
	BIND_METHOD(add_collision_polygon, "layer_id");
	BIND_METHOD(get_collision_polygons_count, "layer_id");
	BIND_METHOD(set_collision_polygon_points, "layer_id", "polygon_index", "polygon");
	BIND_METHOD(get_collision_polygon_points, "layer_id", "polygon_index");
}

} // namespace godot
