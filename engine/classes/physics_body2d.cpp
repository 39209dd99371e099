// Moving a body up to what is in the way.
#include <godot_cpp/classes/physics_body2d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/touch_access.hpp"

#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>

// Carries a 2D body along a motion until something is in the way, or only tells what it would
// meet, and keeps the list of its collision exceptions. Both kinds of travel go through
// engine::move_until_met and need the body to be in the tree. Exceptions are held as instance ids,
// so a freed body leaves a number behind and no dangling pointer.
ENGINE_ABSTRACT_CLASS(PhysicsBody2D)

namespace godot {

using engine::Point;
using engine::Touch;
using engine::TouchAccess;

Ref<KinematicCollision2D> PhysicsBody2D::move_and_collide(
		const Vector2 &p_motion, bool p_test_only, float p_safe_margin, bool p_recovery_as_collision) {
	ERR_FAIL_COND_V(!is_inside_tree(), Ref<KinematicCollision2D>());
	Point moved;
	Touch touch;
	const bool met = engine::move_until_met(*solid, moved, Point(p_motion), p_safe_margin, touch);
	// moved now holds the way that was covered. A test leaves the body in place but still returns
	// what was met.
	if (!p_test_only) {
		set_global_position(get_global_position() + Vector2(moved));
	}
	return met ? TouchAccess::record<KinematicCollision2D>(touch) : Ref<KinematicCollision2D>();
}
bool PhysicsBody2D::test_move(const Transform2D &p_from, const Vector2 &p_motion,
		const Ref<KinematicCollision2D> &p_collision, float p_safe_margin, bool p_recovery_as_collision) {
	ERR_FAIL_COND_V(!is_inside_tree(), false);
	// The start is given relative to where the body stands: from (30, 5) with the body at (10, 0),
	// the offset is (20, 5).
	Point offset = Point(p_from.get_origin()) - Point(get_global_position());
	Touch touch;
	const bool met = engine::move_until_met(*solid, offset, Point(p_motion), p_safe_margin, touch);
	// If nothing was met, the caller's record keeps what it held before.
	if (met && p_collision.is_valid()) {
		TouchAccess::of(p_collision.ptr()) = touch;
	}
	return met;
}

TypedArray<PhysicsBody2D> PhysicsBody2D::get_collision_exceptions() {
	TypedArray<PhysicsBody2D> bodies;
	for (const uint64_t id : solid->exceptions) {
		// Ids of bodies that are gone are skipped here but stay in the list.
		if (Object *body = ObjectDB::get_instance(id)) {
			bodies.push_back(body);
		}
	}
	return bodies;
}
void PhysicsBody2D::add_collision_exception_with(Node *p_body) {
	ERR_FAIL_COND_MSG(!cast_to<CollisionObject2D>(p_body),
			"Collision exception only works between two nodes that inherit from CollisionObject2D (such as Area2D or "
			"PhysicsBody2D).");
	// Removing first keeps each id in the list once, however often it is added.
	remove_collision_exception_with(p_body);
	solid->exceptions.push_back(p_body->get_instance_id());
}
void PhysicsBody2D::remove_collision_exception_with(Node *p_body) {
	ERR_FAIL_NULL(p_body);
	std::erase(solid->exceptions, p_body->get_instance_id());
}

void PhysicsBody2D::_bind_methods() {
	ClassDB::bind_method(D_METHOD("move_and_collide", "motion", "test_only", "safe_margin", "recovery_as_collision"),
			&PhysicsBody2D::move_and_collide, DEFVAL(false), DEFVAL(0.08), DEFVAL(false));
	ClassDB::bind_method(D_METHOD("test_move", "from", "motion", "collision", "safe_margin", "recovery_as_collision"),
			&PhysicsBody2D::test_move, DEFVAL(Variant()), DEFVAL(0.08), DEFVAL(false));
	BIND_METHOD(get_collision_exceptions);
	BIND_METHOD(add_collision_exception_with, "body");
	BIND_METHOD(remove_collision_exception_with, "body");
}

} // namespace godot
