// What a moved body ran into.
#include <godot_cpp/classes/kinematic_collision2d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/slide.hpp"

// Lets scripts read one recorded touch of a moved body. The object owns its engine::Touch from
// construction to destruction, and the getters read it without a check, so the pointer must not
// become null or get a second owner.
ENGINE_CLASS(KinematicCollision2D)

namespace godot {

KinematicCollision2D::KinematicCollision2D() : touch(new engine::Touch) {}
KinematicCollision2D::~KinematicCollision2D() { delete touch; }

Vector2 KinematicCollision2D::get_travel() const { return Vector2(touch->travel); }
Vector2 KinematicCollision2D::get_remainder() const { return Vector2(touch->remainder); }
float KinematicCollision2D::get_depth() const { return (float)touch->depth; }
Vector2 KinematicCollision2D::get_position() const { return Vector2(touch->place); }
Vector2 KinematicCollision2D::get_normal() const { return Vector2(touch->normal); }
// The touch keeps an id, not a pointer, so a collider freed since the move gives null here while
// get_collider_id still gives its id.
Object *KinematicCollision2D::get_collider() const { return ObjectDB::get_instance(touch->collider); }
uint64_t KinematicCollision2D::get_collider_id() const { return touch->collider; }

void KinematicCollision2D::_bind_methods() {
	BIND_METHOD(get_travel);
	BIND_METHOD(get_remainder);
	BIND_METHOD(get_depth);
	BIND_METHOD(get_position);
	BIND_METHOD(get_normal);
	BIND_METHOD(get_collider);
	BIND_METHOD(get_collider_id);
}

} // namespace godot
