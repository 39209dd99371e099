// Defines godot_cpp/core/navigation_twins.hpp. Each class of navigation takes this in and makes what it needs of it.
#include "core/engine_class.hpp"
#include "core/engine_state.hpp"
#include "core/navigation/maps.hpp"
#include "core/tree_data.hpp"

#include <godot_cpp/classes/world2d.hpp>
#include <godot_cpp/classes/world3d.hpp>
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/core/navigation_twins.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

namespace godot {

inline Ref<World2D> world_of(const Node2D *p_node) { return p_node->get_world_2d(); }
inline Ref<World3D> world_of(const Node3D *p_node) { return p_node->get_world_3d(); }
/// None for a node outside the tree.
template <typename T>
RID map_around(const T *p_node) {
	const auto world = p_node && p_node->is_inside_tree() ? world_of(p_node) : nullptr;
	return world.is_valid() ? world->get_navigation_map() : RID();
}

// Surfaces.

template <typename Places>
void WalkableSurface<Places>::set_vertices(const Places &p_vertices) {
	vertices = p_vertices;
	emit_changed();
}
template <typename Places>
void WalkableSurface<Places>::add_polygon(const PackedInt32Array &p_polygon) {
	polygons.push_back(p_polygon);
	emit_changed();
}
template <typename Places>
PackedInt32Array WalkableSurface<Places>::get_polygon(int32_t p_idx) {
	ERR_FAIL_INDEX_V(p_idx, get_polygon_count(), PackedInt32Array());
	return polygons[p_idx];
}
template <typename Places>
void WalkableSurface<Places>::clear_polygons() {
	_set_polygons({});
}
template <typename Places>
void WalkableSurface<Places>::clear() {
	vertices.clear();
	clear_polygons();
}
template <typename Places>
void WalkableSurface<Places>::_set_polygons(const TypedArray<PackedInt32Array> &p_polygons) {
	polygons = p_polygons.duplicate();
	emit_changed();
}

/// To be called in the surface's `_bind_methods`.
template <typename Surface>
void bind_surface() {
	using self_type = Surface;
	constexpr auto get_class_static = &Surface::get_class_static;
	BIND_VALUE(vertices);
	BIND_PROPERTY(polygons, _set_polygons, _get_polygons);
	BIND_METHOD(add_polygon, "polygon");
	BIND_METHOD(get_polygon_count);
	BIND_METHOD(get_polygon, "idx");
	BIND_METHOD(clear_polygons);
	BIND_METHOD(clear);
}

// Regions.

template <typename Parent, typename Surface>
NavigationRegion<Parent, Surface>::NavigationRegion() :
		region(new engine::Region(this, [this](engine::Ground &r_ground) { lay(r_ground); })) {
	this->set_notify_transform(true);
}
template <typename Parent, typename Surface>
NavigationRegion<Parent, Surface>::~NavigationRegion() {}

template <typename Parent, typename Surface>
void NavigationRegion<Parent, Surface>::_notification(int p_what) {
	switch (p_what) {
		case Node::NOTIFICATION_ENTER_TREE:
			// Whoever saw it come may have taken it out again.
			if (this->is_inside_tree()) {
				region->join(get_navigation_map());
			}
			break;
		case Node::NOTIFICATION_EXIT_TREE: region->leave(); break;
		case Parent::NOTIFICATION_TRANSFORM_CHANGED: region->changed(); break;
		default: break;
	}
}

template <typename Parent, typename Surface>
void NavigationRegion<Parent, Surface>::surface_changed() {
	region->changed();
}
template <typename Parent, typename Surface>
void NavigationRegion<Parent, Surface>::set_surface(const Ref<Surface> &p_surface) {
	static const StringName changed("changed");
	const Callable call = callable_mp(this, &NavigationRegion::surface_changed);
	if (surface.is_valid()) {
		surface->disconnect(changed, call);
	}
	surface = p_surface;
	if (surface.is_valid()) {
		surface->connect(changed, call);
	}
	region->changed();
}
template <typename Parent, typename Surface>
void NavigationRegion<Parent, Surface>::lay(engine::Ground &r_ground) const {
	if (surface.is_null()) {
		return;
	}
	const auto place = this->get_global_transform();
	const auto vertices = surface->get_vertices();
	for (int32_t i = 0; i < surface->get_polygon_count(); i++) {
		std::vector<engine::Point> corners;
		for (const int32_t vertex : surface->get_polygon(i)) {
			if (vertex < 0 || vertex >= vertices.size()) {
				corners.clear();
				ERR_PRINT(
						vformat("Polygon %d of %s has a corner at vertex %d, but there are only %d vertices, so nobody "
								"can walk on it.",
								i, this->get_name(), vertex, vertices.size()));
				break;
			}
			corners.push_back(engine::on_ground(place.xform(vertices[vertex])));
		}
		r_ground.add(std::move(corners), region->get_id(), region->layers);
	}
}

template <typename Parent, typename Surface>
void NavigationRegion<Parent, Surface>::set_enabled(bool p_enabled) {
	region->enabled = p_enabled;
	region->changed();
}
template <typename Parent, typename Surface>
bool NavigationRegion<Parent, Surface>::is_enabled() const {
	return region->enabled;
}
template <typename Parent, typename Surface>
void NavigationRegion<Parent, Surface>::set_navigation_layers(uint32_t p_navigation_layers) {
	region->layers = p_navigation_layers;
	region->changed();
}
template <typename Parent, typename Surface>
uint32_t NavigationRegion<Parent, Surface>::get_navigation_layers() const {
	return region->layers;
}
template <typename Parent, typename Surface>
RID NavigationRegion<Parent, Surface>::get_rid() const {
	return RID::_from_id(region->get_id());
}
template <typename Parent, typename Surface>
RID NavigationRegion<Parent, Surface>::get_navigation_map() const {
	return map_around(this);
}

/// To be called in the region's `_bind_methods`.
template <typename Region>
void bind_region(PropertyHint p_layers) {
	using self_type = Region;
	constexpr auto get_class_static = &Region::get_class_static;
	BIND_FLAG(enabled);
	BIND_VALUE(navigation_layers, p_layers);
	BIND_METHOD(get_rid);
	BIND_METHOD(get_navigation_map);
}

// Agents.

template <typename Place>
const typename NavigationAgent<Place>::Walker *NavigationAgent<Place>::walker() const {
	return Object::cast_to<Walker>(get_parent());
}
template <typename Place>
RID NavigationAgent<Place>::get_navigation_map() const {
	return map_around(walker());
}

template <typename Place>
void NavigationAgent<Place>::set_target_position(const Place &p_position) {
	target = p_position;
	has_target = true;
	finished = false;
	corners.clear();
	planned_with = 0;
}

template <typename Place>
Place NavigationAgent<Place>::corner(size_t p_index) const {
	Place place = corners[p_index];
	if constexpr (!FLAT) {
		place.y -= path_height_offset;
	}
	return place;
}

template <typename Place>
bool NavigationAgent<Place>::is_off_the_way(const Place &p_here) const {
	if (next == 0 || next >= corners.size() || planned_in == engine::state().physics_frames) {
		return false;
	}
	const Place from = corner(next - 1), way = corner(next) - from;
	const float share = (p_here - from).dot(way) / std::max(way.length_squared(), 1e-12f);
	return p_here.distance_to(from + way * std::clamp(share, 0.0f, 1.0f)) > path_max_distance;
}

template <typename Place>
void NavigationAgent<Place>::plan(const engine::NavigationMap &p_map, const Place &p_here) {
	planned_with = p_map.get_iteration();
	planned_in = engine::state().physics_frames;
	finished = false;
	next = 0;
	corners.clear();
	for (const engine::Point &place :
			p_map.get_ground().way(engine::on_ground(p_here), engine::on_ground(target), true, navigation_layers)) {
		engine::off_ground(place, corners.emplace_back());
	}
	tell_later(WAY);
}

/// Plans if there is something new, and goes on past the corners that have been reached.
template <typename Place>
void NavigationAgent<Place>::follow() {
	const RID map_here = has_target ? get_navigation_map() : RID();
	if (!map_here.is_valid()) {
		return;
	}
	const Place here = walker()->get_global_position();
	const engine::NavigationMap &map = *engine::NavigationMap::of(map_here);
	const bool had_finished = finished;
	if (planned_with != map.get_iteration() || is_off_the_way(here)) {
		plan(map, here);
	}
	if (finished || corners.empty()) {
		return;
	}
	const auto has_reached = [&](size_t p_corner) {
		return here.distance_to(corner(p_corner)) <= path_desired_distance;
	};
	while (next + 1 < corners.size() && has_reached(next)) {
		next++;
	}
	const bool arrived = here.distance_to(target) <= target_desired_distance;
	finished = arrived || (next + 1 == corners.size() && has_reached(next) && !leads_to_target());
	if (finished && !had_finished) {
		if (arrived) {
			tell_later(ARRIVAL);
		}
		tell_later(END);
	}
}
template <typename Place>
bool NavigationAgent<Place>::leads_to_target() const {
	return !corners.empty() && corner(corners.size() - 1).distance_to(target) <= target_desired_distance;
}

template <typename Place>
Place NavigationAgent<Place>::get_next_path_position() {
	follow();
	if (!corners.empty()) {
		return corner(next);
	}
	return walker() ? walker()->get_global_position() : Place();
}
template <typename Place>
bool NavigationAgent<Place>::is_target_reachable() {
	follow();
	return leads_to_target();
}
template <typename Place>
bool NavigationAgent<Place>::is_navigation_finished() {
	follow();
	return finished;
}

template <typename Place>
void NavigationAgent<Place>::set_velocity(const Place &p_velocity) {
	velocity = p_velocity;
	if (avoidance_enabled) {
		tell_later(VELOCITY);
	}
}

/// Games do anything in a signal, so none is sent in the middle of a question.
template <typename Place>
void NavigationAgent<Place>::tell_later(News p_news) {
	if (!news) {
		engine::call_after_maps(this, [](Object *p_agent) { static_cast<NavigationAgent *>(p_agent)->tell(); });
	}
	news |= 1 << p_news;
}
template <typename Place>
void NavigationAgent<Place>::tell() {
	static const StringName signals[COUNT] = {
			"path_changed", "target_reached", "navigation_finished", "velocity_computed"};
	const int told = std::exchange(news, 0);
	const engine::Watched agent(this);
	for (int i = 0; i < COUNT && agent.still_here() && is_inside_tree(); i++) {
		if (!(told & 1 << i)) {
			continue;
		}
		if (!can_process()) {
			tell_later((News)i);
		} else if (i == VELOCITY) {
			emit_signal(signals[i], velocity);
		} else {
			emit_signal(signals[i]);
		}
	}
}

/// To be called in the agent's `_bind_methods`.
template <typename Agent>
void bind_agent(PropertyHint p_layers) {
	using self_type = Agent;
	constexpr auto get_class_static = &Agent::get_class_static;
	BIND_VALUE(target_position, PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NO_EDITOR);
	BIND_VALUE(path_desired_distance);
	BIND_VALUE(target_desired_distance);
	BIND_VALUE(path_max_distance);
	BIND_VALUE(navigation_layers, p_layers);
	BIND_VALUE(velocity, PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NO_EDITOR);
	BIND_VALUE(avoidance_enabled);
	BIND_VALUE(radius);
	BIND_VALUE(max_speed);
	BIND_METHOD(get_next_path_position);
	BIND_METHOD(is_target_reachable);
	BIND_METHOD(is_navigation_finished);
	BIND_METHOD(get_navigation_map);
	ADD_SIGNAL(MethodInfo("path_changed"));
	ADD_SIGNAL(MethodInfo("target_reached"));
	ADD_SIGNAL(MethodInfo("navigation_finished"));
	using Place = decltype(std::declval<Agent>().get_velocity());
	ADD_SIGNAL(MethodInfo(
			"velocity_computed", PropertyInfo((Variant::Type)GetTypeInfo<Place>::VARIANT_TYPE, "safe_velocity")));
}

// Servers.

template <typename Places, typename Place>
uint32_t NavigationServer<Places, Place>::map_get_iteration_id(const RID &p_map) const {
	const engine::NavigationMap *map = engine::NavigationMap::of(p_map);
	return map ? map->get_iteration() : 0;
}
template <typename Places, typename Place>
TypedArray<RID> NavigationServer<Places, Place>::map_get_regions(const RID &p_map) const {
	TypedArray<RID> regions;
	if (const engine::NavigationMap *map = engine::NavigationMap::of(p_map)) {
		for (const uint64_t region : map->get_regions()) {
			regions.push_back(RID::_from_id(region));
		}
	}
	return regions;
}
template <typename Places, typename Place>
Place NavigationServer<Places, Place>::map_get_closest_point(const RID &p_map, const Place &p_to_point) const {
	Place closest;
	if (const engine::NavigationMap *map = engine::NavigationMap::of(p_map)) {
		engine::off_ground(map->get_ground().nearest(engine::on_ground(p_to_point)).place, closest);
	}
	return closest;
}
template <typename Places, typename Place>
Places NavigationServer<Places, Place>::map_get_path(const RID &p_map, const Place &p_origin,
		const Place &p_destination, bool p_optimize, uint32_t p_navigation_layers) {
	Places path;
	if (const engine::NavigationMap *map = engine::NavigationMap::of(p_map)) {
		for (const engine::Point &place : map->get_ground().way(
					 engine::on_ground(p_origin), engine::on_ground(p_destination), p_optimize, p_navigation_layers)) {
			Place corner;
			engine::off_ground(place, corner);
			path.push_back(corner);
		}
	}
	return path;
}

/// To be called in the server's `_bind_methods`.
template <typename Server>
void bind_navigation_server() {
	using self_type = Server;
	BIND_METHOD(map_get_iteration_id, "map");
	BIND_METHOD(map_get_regions, "map");
	BIND_METHOD(map_get_closest_point, "map", "to_point");
	ClassDB::bind_method(D_METHOD("map_get_path", "map", "origin", "destination", "optimize", "navigation_layers"),
			&Server::map_get_path, DEFVAL(1));
}

} // namespace godot
