// A car with wheels and an engine. Here it only holds what it is told; it rolls like any other rigid body.
#pragma once

#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class VehicleBody3D : public RigidBody3D {
	GDCLASS(VehicleBody3D, RigidBody3D)

public:
	ENGINE_VALUE(float, engine_force, 0.0f)
	ENGINE_VALUE(float, brake, 0.0f)
	ENGINE_VALUE(float, steering, 0.0f)

protected:
	static void _bind_methods();
};

} // namespace godot
