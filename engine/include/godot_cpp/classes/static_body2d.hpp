// A solid thing that nothing moves: floors and walls.
#pragma once

#include <godot_cpp/classes/physics_body2d.hpp>

namespace godot {

class PhysicsMaterial;

class StaticBody2D : public PhysicsBody2D {
	GDCLASS(StaticBody2D, PhysicsBody2D)

public:
	void set_physics_material_override(const Ref<PhysicsMaterial> &p_physics_material_override);
	Ref<PhysicsMaterial> get_physics_material_override() const;
	void set_constant_linear_velocity(const Vector2 &p_vel);
	Vector2 get_constant_linear_velocity() const;

protected:
	static void _bind_methods();
};

} // namespace godot
