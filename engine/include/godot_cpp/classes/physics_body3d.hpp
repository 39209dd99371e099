// The base of what is solid in the 3D world.
#pragma once

#include <godot_cpp/classes/collision_object3d.hpp>
#include <godot_cpp/classes/ref.hpp>

namespace godot {

// Declares motions that stop at other bodies. A collision comes back by two routes:
// move_and_collide returns it, while test_move answers with a bool and takes the collision as a
// handle.
class KinematicCollision3D;

class PhysicsBody3D : public CollisionObject3D {
	GDCLASS(PhysicsBody3D, CollisionObject3D)

public:
	Ref<KinematicCollision3D> move_and_collide(const Vector3 &p_motion, bool p_test_only = false,
			float p_safe_margin = 0.001, bool p_recovery_as_collision = false, int32_t p_max_collisions = 1);
	// The handle is const, so the method can't put a new object into it: a caller who wants
	// details passes an existing one.
	bool test_move(const Transform3D &p_from, const Vector3 &p_motion,
			const Ref<KinematicCollision3D> &p_collision = nullptr, float p_safe_margin = 0.001,
			bool p_recovery_as_collision = false, int32_t p_max_collisions = 1);
	TypedArray<PhysicsBody3D> get_collision_exceptions();
	void add_collision_exception_with(Node *p_body);
	void remove_collision_exception_with(Node *p_body);

protected:
	static void _bind_methods();
};

} // namespace godot
