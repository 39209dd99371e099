// The base of what is solid in the 2D world.
#pragma once

#include <godot_cpp/classes/collision_object2d.hpp>
#include <godot_cpp/classes/ref.hpp>

namespace godot {

class KinematicCollision2D;

// Adds movement that stops at obstacles to a collision object, along with a list of bodies to pass
// through. move_and_collide() returns its collision, while test_move() answers with a bool and
// takes an optional object for the details.
class PhysicsBody2D : public CollisionObject2D {
	GDCLASS(PhysicsBody2D, CollisionObject2D)

public:
	// Runs after the base constructor, so it replaces the pickable setting made there.
	PhysicsBody2D() { set_pickable(false); }

	Ref<KinematicCollision2D> move_and_collide(const Vector2 &p_motion, bool p_test_only = false,
			float p_safe_margin = 0.08, bool p_recovery_as_collision = false);
	bool test_move(const Transform2D &p_from, const Vector2 &p_motion,
			const Ref<KinematicCollision2D> &p_collision = nullptr, float p_safe_margin = 0.08,
			bool p_recovery_as_collision = false);
	TypedArray<PhysicsBody2D> get_collision_exceptions();
	void add_collision_exception_with(Node *p_body);
	void remove_collision_exception_with(Node *p_body);

protected:
	static void _bind_methods();
};

} // namespace godot
