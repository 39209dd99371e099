// What a moved body ran into.
#pragma once

#include <godot_cpp/classes/ref_counted.hpp>

namespace engine {
// Presents one touch of a moved body through getters over a pointer to Touch, which is only
// declared here. TouchAccess is a friend because nothing public gives out that pointer.
struct Touch;
struct TouchAccess;
} // namespace engine

namespace godot {

class KinematicCollision3D : public RefCounted {
	GDCLASS(KinematicCollision3D, RefCounted)

public:
	KinematicCollision3D();
	~KinematicCollision3D() override;

	Vector3 get_travel() const;
	Vector3 get_remainder() const;
	float get_depth() const;
	// Fixed at 1, so 0, the default of the index parameters below, is the only index in range.
	int32_t get_collision_count() const { return 1; }
	Vector3 get_position(int32_t p_collision_index = 0) const;
	Vector3 get_normal(int32_t p_collision_index = 0) const;
	Object *get_collider(int32_t p_collision_index = 0) const;
	uint64_t get_collider_id(int32_t p_collision_index = 0) const;

protected:
	static void _bind_methods();

private:
	friend struct engine::TouchAccess;
	engine::Touch *touch;
};

} // namespace godot
