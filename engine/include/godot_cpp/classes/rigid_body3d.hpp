// A solid thing that the physics moves.
#pragma once

#include <godot_cpp/classes/physics_body3d.hpp>

namespace godot {

// Declares a moving physics body. Mass, damping, velocity and sleep pass through setters and
// getters defined out of line, while contact monitoring and freezing are kept in fields of the
// class. The three inline getters answer from those fields alone, so what they say is only as
// fresh as the last write to the field.
class PhysicsMaterial;

class RigidBody3D : public PhysicsBody3D {
	GDCLASS(RigidBody3D, PhysicsBody3D)

public:
	enum FreezeMode {
		FREEZE_MODE_STATIC = 0,
		FREEZE_MODE_KINEMATIC = 1,
	};
	// One enum serves both linear and angular damping, but each has its own setter, so one can
	// combine while the other replaces.
	enum DampMode {
		DAMP_MODE_COMBINE = 0,
		DAMP_MODE_REPLACE = 1,
	};

	RigidBody3D();

	void set_mass(float p_mass);
	float get_mass() const;
	void set_inertia(const Vector3 &p_inertia);
	Vector3 get_inertia() const;
	void set_physics_material_override(const Ref<PhysicsMaterial> &p_physics_material_override);
	Ref<PhysicsMaterial> get_physics_material_override() const;
	void set_gravity_scale(float p_gravity_scale);
	float get_gravity_scale() const;
	void set_linear_damp_mode(RigidBody3D::DampMode p_linear_damp_mode);
	RigidBody3D::DampMode get_linear_damp_mode() const;
	void set_angular_damp_mode(RigidBody3D::DampMode p_angular_damp_mode);
	RigidBody3D::DampMode get_angular_damp_mode() const;
	void set_linear_damp(float p_linear_damp);
	float get_linear_damp() const;
	void set_angular_damp(float p_angular_damp);
	float get_angular_damp() const;
	void set_linear_velocity(const Vector3 &p_linear_velocity);
	Vector3 get_linear_velocity() const;
	void set_angular_velocity(const Vector3 &p_angular_velocity);
	Vector3 get_angular_velocity() const;
	void set_max_contacts_reported(int32_t p_amount);
	int32_t get_max_contacts_reported() const;
	void set_contact_monitor(bool p_enabled);
	bool is_contact_monitor_enabled() const { return contact_monitor; }
	TypedArray<Node3D> get_colliding_bodies() const;

	// None of these four calls takes a position. A push away from the middle has to be given in
	// two parts, a central one and a turning one.
	void apply_central_impulse(const Vector3 &p_impulse);
	void apply_torque_impulse(const Vector3 &p_impulse);
	void apply_central_force(const Vector3 &p_force);
	void apply_torque(const Vector3 &p_torque);

	void set_sleeping(bool p_sleeping);
	bool is_sleeping() const;
	void set_can_sleep(bool p_able_to_sleep);
	bool is_able_to_sleep() const;
	void set_lock_rotation_enabled(bool p_lock_rotation);
	bool is_lock_rotation_enabled() const;
	// The argument is the on/off flag; which kind of freeze applies goes through
	// set_freeze_mode().
	void set_freeze_enabled(bool p_freeze_mode);
	bool is_freeze_enabled() const { return freeze; }
	void set_freeze_mode(RigidBody3D::FreezeMode p_freeze_mode);
	RigidBody3D::FreezeMode get_freeze_mode() const { return freeze_mode; }

protected:
	static void _bind_methods();

private:
	bool contact_monitor = false;
	bool freeze = false;
	// Kept apart from the flag, so a kinematic mode can be stored while freeze is still false.
	FreezeMode freeze_mode = FREEZE_MODE_STATIC;

	void watch_contacts();
	void follow_freeze();
};

} // namespace godot

VARIANT_ENUM_CAST(RigidBody3D::FreezeMode);
VARIANT_ENUM_CAST(RigidBody3D::DampMode);
