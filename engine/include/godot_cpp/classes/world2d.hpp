// The 2D world that a view shows: its space answers questions, its navigation map finds ways.
#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace godot {

class PhysicsDirectSpaceState2D;

class World2D : public Resource {
	GDCLASS(World2D, Resource)

public:
	~World2D() override;

	PhysicsDirectSpaceState2D *get_direct_space_state();
	RID get_navigation_map() const;

protected:
	static void _bind_methods();
};

} // namespace godot
