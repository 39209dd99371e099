// A solid thing that a script or an animation moves: doors and lifts.
#pragma once

#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class AnimatableBody2D : public StaticBody2D {
	GDCLASS(AnimatableBody2D, StaticBody2D)

public:
	AnimatableBody2D();

	ENGINE_VALUE_AS(bool, sync_to_physics, set_sync_to_physics, is_sync_to_physics_enabled, true)

protected:
	static void _bind_methods();
	void _notification(int p_what);
};

} // namespace godot
