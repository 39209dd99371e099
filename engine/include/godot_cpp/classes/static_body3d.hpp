// A solid thing that nothing moves: floors and walls.
#pragma once

#include <godot_cpp/classes/physics_body3d.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class PhysicsMaterial;

class StaticBody3D : public PhysicsBody3D {
	GDCLASS(StaticBody3D, PhysicsBody3D)

	ENGINE_RESOURCE(PhysicsMaterial, physics_material_override)
	ENGINE_VALUE(Vector3, constant_linear_velocity)

protected:
	static void _bind_methods();
};

} // namespace godot
