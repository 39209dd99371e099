// What one tile of a sheet knows of itself: custom data, walls and its terrain.
#pragma once

#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/core/stored_values.hpp>

#include <map>
#include <vector>

namespace godot {

class TileSetAtlasSource;

class TileData : public Object {
	GDCLASS(TileData, Object)

	friend class TileSetAtlasSource;

	const TileSetAtlasSource *source = nullptr;
	std::map<int32_t, Variant> custom_data;
	std::map<int32_t, std::vector<PackedVector2Array>> polygons;

	/// Below 0, with an error, when the set has no layer of that name.
	int32_t layer_named(const String &p_name) const;

public:
	ENGINE_VALUE(int32_t, terrain_set, -1)
	ENGINE_VALUE(int32_t, terrain, -1)

	void set_custom_data(const String &p_layer_name, const Variant &p_value);
	Variant get_custom_data(const String &p_layer_name) const;
	void set_custom_data_by_layer_id(int32_t p_layer_id, const Variant &p_value);
	Variant get_custom_data_by_layer_id(int32_t p_layer_id) const;

	void add_collision_polygon(int32_t p_layer_id);
	int32_t get_collision_polygons_count(int32_t p_layer_id) const;
	void set_collision_polygon_points(int32_t p_layer_id, int32_t p_polygon, const PackedVector2Array &p_points);
	PackedVector2Array get_collision_polygon_points(int32_t p_layer_id, int32_t p_polygon) const;

protected:
	static void _bind_methods();
};

} // namespace godot
