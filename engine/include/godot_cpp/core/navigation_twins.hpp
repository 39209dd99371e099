// What the 2D and the 3D classes of navigation have in common. The engine knows no common bases of theirs, so each class
// puts one of these between itself and its parent. core/navigation/twins.inl defines them.
#pragma once

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/core/stored_values.hpp>
#include <godot_cpp/variant/typed_array.hpp>

#include <memory>

namespace engine {
class Ground;
class NavigationMap;
class Region;
} // namespace engine

namespace godot {

/// Convex polygons that can be walked on.
template <typename Places>
class WalkableSurface : public Resource {
public:
	void set_vertices(const Places &p_vertices);
	Places get_vertices() const { return vertices; }
	void add_polygon(const PackedInt32Array &p_polygon);
	int32_t get_polygon_count() const { return (int32_t)polygons.size(); }
	PackedInt32Array get_polygon(int32_t p_idx);
	void clear_polygons();
	void clear();

	/// For files.
	void _set_polygons(const TypedArray<PackedInt32Array> &p_polygons);
	TypedArray<PackedInt32Array> _get_polygons() const { return polygons; }

private:
	Places vertices;
	TypedArray<PackedInt32Array> polygons;
};

/// A node that gives its surface to the map of its world.
template <typename Parent, typename Surface>
class NavigationRegion : public Parent {
public:
	NavigationRegion();
	~NavigationRegion() override;

	void set_enabled(bool p_enabled);
	bool is_enabled() const;
	void set_navigation_layers(uint32_t p_navigation_layers);
	uint32_t get_navigation_layers() const;
	RID get_rid() const;
	RID get_navigation_map() const;

protected:
	void _notification(int p_what);
	void set_surface(const Ref<Surface> &p_surface);
	const Ref<Surface> &get_surface() const { return surface; }

private:
	Ref<Surface> surface;
	const std::unique_ptr<engine::Region> region;

	void surface_changed();
	void lay(engine::Ground &r_ground) const;
};

/// A node that finds its parent's way to a target.
template <typename Place>
class NavigationAgent : public Node {
	static constexpr bool FLAT = std::is_same_v<Place, Vector2>;
	using Walker = std::conditional_t<FLAT, Node2D, Node3D>;

public:
	void set_target_position(const Place &p_position);
	Place get_target_position() const { return target; }
	Place get_next_path_position();
	bool is_target_reachable();
	bool is_navigation_finished();
	RID get_navigation_map() const;
	void set_velocity(const Place &p_velocity);
	Place get_velocity() const { return velocity; }

	ENGINE_VALUE(float, path_desired_distance, FLAT ? 20.0f : 1.0f)
	ENGINE_VALUE(float, target_desired_distance, FLAT ? 10.0f : 1.0f)
	ENGINE_VALUE(float, path_max_distance, FLAT ? 100.0f : 5.0f)
	ENGINE_VALUE(uint32_t, navigation_layers, 1)
	ENGINE_VALUE(bool, avoidance_enabled, false)
	ENGINE_VALUE(float, radius, FLAT ? 10.0f : 0.5f)
	ENGINE_VALUE(float, max_speed, FLAT ? 100.0f : 10.0f)

protected:
	/// Taken off the height of every corner.
	float path_height_offset = 0.0f;

private:
	enum News { WAY, ARRIVAL, END, VELOCITY, COUNT };

	Place target;
	Place velocity;
	bool has_target = false;
	/// Until there is another target or way.
	bool finished = true;
	std::vector<Place> corners;
	size_t next = 0;
	/// The map's iteration and the physics frame for which the corners were found.
	uint32_t planned_with = 0;
	uint64_t planned_in = 0;
	/// A bit for each.
	int news = 0;

	const Walker *walker() const;
	Place corner(size_t p_index) const;
	void follow();
	void plan(const engine::NavigationMap &p_map, const Place &p_here);
	bool is_off_the_way(const Place &p_here) const;
	bool leads_to_target() const;
	void tell_later(News p_news);
	void tell();
};

/// Answers questions about the maps.
template <typename Places, typename Place>
class NavigationServer : public Object {
public:
	uint32_t map_get_iteration_id(const RID &p_map) const;
	TypedArray<RID> map_get_regions(const RID &p_map) const;
	Place map_get_closest_point(const RID &p_map, const Place &p_to_point) const;
	RID map_get_closest_point_owner(const RID &p_map, const Place &p_to_point) const {
		const Array regions = map_get_regions(p_map);
		return regions.is_empty() ? RID() : (RID)regions[0];
	}
	Places map_get_path(const RID &p_map, const Place &p_origin, const Place &p_destination, bool p_optimize,
			uint32_t p_navigation_layers = 1);
};

} // namespace godot
