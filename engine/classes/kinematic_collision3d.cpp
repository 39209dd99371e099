// What a moved body ran into.
#include <godot_cpp/classes/kinematic_collision3d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/slide.hpp"

// Gives scripts the details of one recorded touch of a moved 3D body. The engine::Touch is made in
// the constructor, deleted in the destructor and read by each getter, so it has to stay valid for
// the object's whole life.
ENGINE_CLASS(KinematicCollision3D)

namespace godot {

KinematicCollision3D::KinematicCollision3D() : touch(new engine::Touch) {}
KinematicCollision3D::~KinematicCollision3D() { delete touch; }

Vector3 KinematicCollision3D::get_travel() const { return Vector3(touch->travel); }
Vector3 KinematicCollision3D::get_remainder() const { return Vector3(touch->remainder); }
float KinematicCollision3D::get_depth() const { return (float)touch->depth; }
// One touch is held, so p_collision_index doesn't change the answer here or in the getters below.
Vector3 KinematicCollision3D::get_position(int32_t p_collision_index) const { return Vector3(touch->place); }
Vector3 KinematicCollision3D::get_normal(int32_t p_collision_index) const { return Vector3(touch->normal); }
// Looking the id up gives null once the collider has been freed.
Object *KinematicCollision3D::get_collider(int32_t p_collision_index) const {
	return ObjectDB::get_instance(touch->collider);
}
uint64_t KinematicCollision3D::get_collider_id(int32_t p_collision_index) const { return touch->collider; }

void KinematicCollision3D::_bind_methods() {
	BIND_METHOD(get_travel);
	BIND_METHOD(get_remainder);
	BIND_METHOD(get_depth);
	// The default index lets scripts call these four without an argument.
	ClassDB::bind_method(D_METHOD("get_position", "collision_index"), &KinematicCollision3D::get_position, DEFVAL(0));
	ClassDB::bind_method(D_METHOD("get_normal", "collision_index"), &KinematicCollision3D::get_normal, DEFVAL(0));
	ClassDB::bind_method(D_METHOD("get_collider", "collision_index"), &KinematicCollision3D::get_collider, DEFVAL(0));
	ClassDB::bind_method(
			D_METHOD("get_collider_id", "collision_index"), &KinematicCollision3D::get_collider_id, DEFVAL(0));
}

} // namespace godot
