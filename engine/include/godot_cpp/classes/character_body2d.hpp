// A solid thing that code moves: players and their foes.
#pragma once

#include <godot_cpp/classes/physics_body2d.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace engine {
// Declares a body that game code drives by setting a velocity, calling move_and_slide() and then
// asking what was met. The floor, wall, ceiling and collision queries tell of that move, so they
// belong after the call. The details of sliding sit behind `state`, whose type is just named here.
struct SlideState;
}

namespace godot {

class CharacterBody2D : public PhysicsBody2D {
	GDCLASS(CharacterBody2D, PhysicsBody2D)

public:
	enum MotionMode {
		MOTION_MODE_GROUNDED = 0,
		MOTION_MODE_FLOATING = 1,
	};

	CharacterBody2D();
	~CharacterBody2D() override;

	bool move_and_slide();
	void set_velocity(const Vector2 &p_velocity);
	Vector2 get_velocity() const;
	void set_up_direction(const Vector2 &p_up_direction);
	Vector2 get_up_direction() const { return up_direction; }

	// Angles among these settings are in radians: the 0.785398 of floor_max_angle, times 180 / pi,
	// is about 45 degrees.
	ENGINE_VALUE(CharacterBody2D::MotionMode, motion_mode, MOTION_MODE_GROUNDED)
	ENGINE_VALUE(float, safe_margin, 0.08f)
	ENGINE_VALUE_AS(bool, floor_stop_on_slope, set_floor_stop_on_slope_enabled, is_floor_stop_on_slope_enabled, true)
	ENGINE_VALUE_AS(bool, floor_block_on_wall, set_floor_block_on_wall_enabled, is_floor_block_on_wall_enabled, true)
	ENGINE_VALUE_AS(bool, slide_on_ceiling, set_slide_on_ceiling_enabled, is_slide_on_ceiling_enabled, true)
	ENGINE_VALUE(int32_t, max_slides, 4)
	ENGINE_VALUE(float, floor_max_angle, 0.785398f)
	ENGINE_VALUE(float, floor_snap_length, 1.0f)

	bool is_on_floor() const;
	bool is_on_floor_only() const;
	bool is_on_ceiling() const;
	bool is_on_ceiling_only() const;
	bool is_on_wall() const;
	bool is_on_wall_only() const;
	Vector2 get_floor_normal() const;
	Vector2 get_wall_normal() const;
	Vector2 get_last_motion() const;
	Vector2 get_position_delta() const;
	Vector2 get_real_velocity() const;
	// The default is a fixed direction and not `up_direction`, so a body with another up has to
	// pass get_up_direction() itself.
	float get_floor_angle(const Vector2 &p_up_direction = Vector2(0, -1)) const;
	int32_t get_slide_collision_count() const;
	Ref<KinematicCollision2D> get_slide_collision(int32_t p_slide_idx);
	Ref<KinematicCollision2D> get_last_slide_collision();

protected:
	static void _bind_methods();

private:
	engine::SlideState *state;
	// Y grows downwards in 2D, so up is negative.
	Vector2 up_direction = Vector2(0, -1);
	Vector2 real_velocity;
};

} // namespace godot

VARIANT_ENUM_CAST(CharacterBody2D::MotionMode);
