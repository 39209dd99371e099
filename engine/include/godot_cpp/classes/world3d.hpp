// The 3D world that a view shows: its space answers questions, its navigation map finds ways, and it has its air and
// light.
#pragma once

#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class Environment;
class PhysicsDirectSpaceState3D;

class World3D : public Resource {
	GDCLASS(World3D, Resource)

public:
	~World3D() override;

	PhysicsDirectSpaceState3D *get_direct_space_state();
	RID get_navigation_map() const;

	ENGINE_RESOURCE(Environment, environment)
	ENGINE_RESOURCE(Environment, fallback_environment)

protected:
	static void _bind_methods();
};

} // namespace godot
