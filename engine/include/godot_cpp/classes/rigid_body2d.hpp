// A solid thing that the physics moves.
#pragma once

#include <godot_cpp/classes/physics_body2d.hpp>

namespace godot {

// Declares a body with its mass, damping, velocities, pushes and sleep. Just the contact monitor
// and the two freeze settings are fields of this class; values such as mass have no field here.
// Freezing takes two settings together: freeze says whether, freeze_mode says how.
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

	RigidBody2D();

	void set_mass(float p_mass);
	float get_mass() const;
	void set_inertia(float p_inertia);
	float get_inertia() const;
	void set_physics_material_override(const Ref<PhysicsMaterial> &p_physics_material_override);
	Ref<PhysicsMaterial> get_physics_material_override() const;
	void set_gravity_scale(float p_gravity_scale);
	float get_gravity_scale() const;
	void set_linear_damp_mode(RigidBody2D::DampMode p_linear_damp_mode);
	RigidBody2D::DampMode get_linear_damp_mode() const;
	void set_angular_damp_mode(RigidBody2D::DampMode p_angular_damp_mode);
	RigidBody2D::DampMode get_angular_damp_mode() const;
	void set_linear_damp(float p_linear_damp);
	float get_linear_damp() const;
	void set_angular_damp(float p_angular_damp);
	float get_angular_damp() const;
	void set_linear_velocity(const Vector2 &p_linear_velocity);
	Vector2 get_linear_velocity() const;
	void set_angular_velocity(float p_angular_velocity);
	float get_angular_velocity() const;
	void set_max_contacts_reported(int32_t p_amount);
	int32_t get_max_contacts_reported() const;
	void set_contact_monitor(bool p_enabled);
	bool is_contact_monitor_enabled() const { return contact_monitor; }
	TypedArray<Node2D> get_colliding_bodies() const;

	// An impulse changes velocity at once, whatever the length of the step: 10 on a mass of 2 adds
	// 5. The default is the zero vector, which adds nothing.
	void apply_central_impulse(const Vector2 &p_impulse = Vector2());
	void apply_torque_impulse(float p_torque);
	// A force works over time, so a steady push has to be applied again in each physics step.
	void apply_central_force(const Vector2 &p_force);
	void apply_torque(float p_torque);

	void set_sleeping(bool p_sleeping);
	bool is_sleeping() const;
	void set_can_sleep(bool p_able_to_sleep);
	bool is_able_to_sleep() const;
	void set_lock_rotation_enabled(bool p_lock_rotation);
	bool is_lock_rotation_enabled() const;
	// The parameter is the on/off switch, in spite of its name; the mode goes through
	// set_freeze_mode.
	void set_freeze_enabled(bool p_freeze_mode);
	bool is_freeze_enabled() const { return freeze; }
	void set_freeze_mode(RigidBody2D::FreezeMode p_freeze_mode);
	RigidBody2D::FreezeMode get_freeze_mode() const { return freeze_mode; }

protected:
	static void _bind_methods();

private:
	bool contact_monitor = false;
	bool freeze = false;
	// Has a value even while freeze is false, so it can't be read as a sign that the body is
	// frozen.
	FreezeMode freeze_mode = FREEZE_MODE_STATIC;

	void watch_contacts();
	// Takes no arguments, so freeze and freeze_mode have to be stored before the call for it to
	// see a change.
	void follow_freeze();
};

} // namespace godot

VARIANT_ENUM_CAST(RigidBody2D::FreezeMode);
VARIANT_ENUM_CAST(RigidBody2D::DampMode);
