// What a moved body ran into.
#pragma once

#include <godot_cpp/classes/ref_counted.hpp>

namespace engine {
// Wraps an engine-side Touch behind a pointer and answers for it through getters. Touch is only
// declared here, so its layout stays out of this header.
struct Touch;
struct TouchAccess;
} // namespace engine

namespace godot {

class KinematicCollision2D : public RefCounted {
	GDCLASS(KinematicCollision2D, RefCounted)

public:
	KinematicCollision2D();
	~KinematicCollision2D() override;

	Vector2 get_travel() const;
	Vector2 get_remainder() const;
	float get_depth() const;
	Vector2 get_position() const;
	Vector2 get_normal() const;
	Object *get_collider() const;
	uint64_t get_collider_id() const;

protected:
	static void _bind_methods();

private:
	// Opens the private pointer to TouchAccess, as there is no public setter for it.
	friend struct engine::TouchAccess;
	engine::Touch *touch;
};

} // namespace godot
