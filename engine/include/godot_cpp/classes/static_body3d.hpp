// A solid thing that nothing moves: floors and walls.
#pragma once

#include <godot_cpp/classes/physics_body3d.hpp>

namespace godot {

class PhysicsMaterial;

class StaticBody3D : public PhysicsBody3D {
	GDCLASS(StaticBody3D, PhysicsBody3D)

public:
	void set_physics_material_override(const Ref<PhysicsMaterial> &p_physics_material_override);
	Ref<PhysicsMaterial> get_physics_material_override() const;
	void set_constant_linear_velocity(const Vector3 &p_vel);
	Vector3 get_constant_linear_velocity() const;

protected:
	static void _bind_methods();
};

} // namespace godot
