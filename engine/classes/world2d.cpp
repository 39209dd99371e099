// The 2D world that a view shows.
#include <godot_cpp/classes/world2d.hpp>

#include "core/engine_class.hpp"
#include "core/navigation/maps.hpp"

#include <godot_cpp/classes/physics_direct_space_state2d.hpp>

// Gives scripts two things of a 2D world: the object for direct space queries and the RID of its
// navigation map. The map is looked up by the world's own pointer, and the destructor uses the
// same pointer to have it forgotten.
ENGINE_CLASS(World2D)

namespace godot {

PhysicsDirectSpaceState2D *World2D::get_direct_space_state() {
	// Made at the first call and shared by all 2D worlds, so nothing of a single world can be kept
	// in it.
	static PhysicsDirectSpaceState2D *const state = memnew(PhysicsDirectSpaceState2D);
	return state;
}

World2D::~World2D() { engine::NavigationMap::forget_world(this); }
RID World2D::get_navigation_map() const {
	constexpr double GAP = 1.0;
	return engine::NavigationMap::of_world(this, GAP);
}

void World2D::_bind_methods() {
	BIND_METHOD(get_direct_space_state);
	ADD_PROPERTY(PropertyInfo(Variant::OBJECT, "direct_space_state", PROPERTY_HINT_RESOURCE_TYPE,
						 "PhysicsDirectSpaceState2D", PROPERTY_USAGE_NONE),
			"", "get_direct_space_state");
	ClassDB::bind_method(D_METHOD("get_navigation_map"), &World2D::get_navigation_map);
	ADD_PROPERTY(PropertyInfo(Variant::RID, "navigation_map", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE), "",
			"get_navigation_map");
}

} // namespace godot
