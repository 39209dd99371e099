// A solid thing that the physics moves.
#pragma once

#include <godot_cpp/classes/physics_body2d.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class PhysicsMaterial;

class RigidBody2D : public PhysicsBody2D {
	GDCLASS(RigidBody2D, PhysicsBody2D)

public:
	enum FreezeMode {
		FREEZE_MODE_STATIC = 0,
		FREEZE_MODE_KINEMATIC = 1,
	};
	enum DampMode {
		DAMP_MODE_COMBINE = 0,
		DAMP_MODE_REPLACE = 1,
	};

	void set_mass(float p_mass);
	float get_mass() const { return mass; }
	void set_contact_monitor(bool p_enabled);
	bool is_contact_monitor_enabled() const { return contact_monitor; }
	void set_max_contacts_reported(int32_t p_amount);
	int32_t get_max_contacts_reported() const { return max_contacts_reported; }
	TypedArray<Node2D> get_colliding_bodies() const;

	ENGINE_RESOURCE(PhysicsMaterial, physics_material_override)
	ENGINE_VALUE(float, inertia)
	ENGINE_VALUE(float, gravity_scale, 1.0f)
	ENGINE_VALUE(Vector2, linear_velocity)
	ENGINE_VALUE(float, angular_velocity)
	ENGINE_VALUE(RigidBody2D::DampMode, linear_damp_mode, DAMP_MODE_COMBINE)
	ENGINE_VALUE(float, linear_damp, 0.0f)
	ENGINE_VALUE(RigidBody2D::DampMode, angular_damp_mode, DAMP_MODE_COMBINE)
	ENGINE_VALUE(float, angular_damp, 0.0f)
	ENGINE_VALUE_AS(bool, sleeping, set_sleeping, is_sleeping, false)
	ENGINE_VALUE_AS(bool, can_sleep, set_can_sleep, is_able_to_sleep, true)
	ENGINE_VALUE_AS(bool, lock_rotation, set_lock_rotation_enabled, is_lock_rotation_enabled, false)
	ENGINE_VALUE_AS(bool, freeze, set_freeze_enabled, is_freeze_enabled, false)
	ENGINE_VALUE(RigidBody2D::FreezeMode, freeze_mode, FREEZE_MODE_STATIC)

protected:
	static void _bind_methods();

private:
	float mass = 1.0f;
	bool contact_monitor = false;
	int32_t max_contacts_reported = 0;

	void watch_contacts();
};

} // namespace godot

VARIANT_ENUM_CAST(RigidBody2D::FreezeMode);
VARIANT_ENUM_CAST(RigidBody2D::DampMode);
