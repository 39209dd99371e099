// The 3D world that a view shows.
#include <godot_cpp/classes/world3d.hpp>

#include "core/engine_class.hpp"
#include "core/navigation/maps.hpp"

#include <godot_cpp/classes/environment.hpp>
#include <godot_cpp/classes/physics_direct_space_state3d.hpp>

// Holds the two environments of a 3D world and hands out its space query object and its navigation
// map. WorldEnvironment nodes write `environment` through the setter. The map is asked for by the
// world's own pointer, and the destructor has it forgotten by that same pointer.
ENGINE_CLASS(World3D)

namespace godot {

ENGINE_RESOURCE_ACCESS(World3D, Environment, environment)
ENGINE_RESOURCE_ACCESS(World3D, Environment, fallback_environment)

PhysicsDirectSpaceState3D *World3D::get_direct_space_state() {
	// One object for all 3D worlds, made at the first call.
	static PhysicsDirectSpaceState3D *const state = memnew(PhysicsDirectSpaceState3D);
	return state;
}

World3D::~World3D() { engine::NavigationMap::forget_world(this); }
RID World3D::get_navigation_map() const {
	constexpr double GAP = 0.25;
	return engine::NavigationMap::of_world(this, GAP);
}

void World3D::_bind_methods() {
	BIND_VALUE(environment);
	BIND_VALUE(fallback_environment);
	BIND_METHOD(get_direct_space_state);
	ADD_PROPERTY(PropertyInfo(Variant::OBJECT, "direct_space_state", PROPERTY_HINT_RESOURCE_TYPE,
						 "PhysicsDirectSpaceState3D", PROPERTY_USAGE_NONE),
			"", "get_direct_space_state");
	ClassDB::bind_method(D_METHOD("get_navigation_map"), &World3D::get_navigation_map);
	// The empty setter name makes it read-only, and the usage keeps it out of saved files and the
	// inspector.
	ADD_PROPERTY(PropertyInfo(Variant::RID, "navigation_map", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE), "",
			"get_navigation_map");
}

} // namespace godot
