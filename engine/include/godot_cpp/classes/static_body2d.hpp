// A solid thing that nothing moves: floors and walls.
#pragma once

#include <godot_cpp/classes/physics_body2d.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class PhysicsMaterial;

class StaticBody2D : public PhysicsBody2D {
	GDCLASS(StaticBody2D, PhysicsBody2D)

	ENGINE_RESOURCE(PhysicsMaterial, physics_material_override)
	ENGINE_VALUE(Vector2, constant_linear_velocity)

protected:
	static void _bind_methods();
};

} // namespace godot
