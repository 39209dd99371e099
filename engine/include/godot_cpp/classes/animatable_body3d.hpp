// A solid thing that a script or an animation moves: doors and lifts.
#pragma once

#include <godot_cpp/classes/static_body3d.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class AnimatableBody3D : public StaticBody3D {
	GDCLASS(AnimatableBody3D, StaticBody3D)

public:
	AnimatableBody3D();

	ENGINE_VALUE_AS(bool, sync_to_physics, set_sync_to_physics, is_sync_to_physics_enabled, true)

protected:
	static void _bind_methods();
	void _notification(int p_what);
};

} // namespace godot
