// A solid thing that code moves: players and their foes.
#pragma once

#include <godot_cpp/classes/physics_body3d.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace engine {
// Declares the 3D body that game code drives: set a velocity, call move_and_slide(), then read
// what the move touched. The contact queries and the list of slide collisions describe the latest
// move, so reading them earlier gives older answers. The record of the slide is reached through
// `state`, a pointer to a type that this header leaves incomplete.
struct SlideState;
}

namespace godot {

class CharacterBody3D : public PhysicsBody3D {
	GDCLASS(CharacterBody3D, PhysicsBody3D)

public:
	enum MotionMode {
		MOTION_MODE_GROUNDED = 0,
		MOTION_MODE_FLOATING = 1,
	};

	CharacterBody3D();
	~CharacterBody3D() override;

	bool move_and_slide();
	void set_velocity(const Vector3 &p_velocity);
	Vector3 get_velocity() const;
	void set_up_direction(const Vector3 &p_up_direction);
	Vector3 get_up_direction() const { return up_direction; }

	ENGINE_VALUE(CharacterBody3D::MotionMode, motion_mode, MOTION_MODE_GROUNDED)
	ENGINE_VALUE(float, safe_margin, 0.001f)
	ENGINE_VALUE_AS(bool, floor_stop_on_slope, set_floor_stop_on_slope_enabled, is_floor_stop_on_slope_enabled, true)
	ENGINE_VALUE_AS(bool, floor_block_on_wall, set_floor_block_on_wall_enabled, is_floor_block_on_wall_enabled, true)
	ENGINE_VALUE_AS(bool, slide_on_ceiling, set_slide_on_ceiling_enabled, is_slide_on_ceiling_enabled, true)
	ENGINE_VALUE(int32_t, max_slides, 6)
	ENGINE_VALUE(float, floor_max_angle, 0.785398f)
	ENGINE_VALUE(float, floor_snap_length, 0.1f)

	bool is_on_floor() const;
	bool is_on_floor_only() const;
	bool is_on_ceiling() const;
	bool is_on_ceiling_only() const;
	bool is_on_wall() const;
	bool is_on_wall_only() const;
	Vector3 get_floor_normal() const;
	Vector3 get_wall_normal() const;
	Vector3 get_last_motion() const;
	Vector3 get_position_delta() const;
	Vector3 get_real_velocity() const;
	// Measured against the world's up unless told otherwise: after set_up_direction() with another
	// direction, pass that one here too.
	float get_floor_angle(const Vector3 &p_up_direction = Vector3(0, 1, 0)) const;
	int32_t get_slide_collision_count() const;
	Ref<KinematicCollision3D> get_slide_collision(int32_t p_slide_idx);
	Ref<KinematicCollision3D> get_last_slide_collision();

protected:
	static void _bind_methods();

private:
	// The type is incomplete here, so code that looks inside or deletes it must include its
	// definition first.
	engine::SlideState *state;
	// Y grows upwards in 3D, the reverse of the 2D body.
	Vector3 up_direction = Vector3(0, 1, 0);
	Vector3 real_velocity;
};

} // namespace godot

VARIANT_ENUM_CAST(CharacterBody3D::MotionMode);
