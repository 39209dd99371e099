// A solid thing that a script or an animation moves: doors and lifts.
#include <godot_cpp/classes/animatable_body2d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/space.hpp"

ENGINE_CLASS(AnimatableBody2D)

namespace godot {

AnimatableBody2D::AnimatableBody2D() { solid->body->set_mode(engine::Body::Mode::KINEMATIC); }

void AnimatableBody2D::_bind_methods() {
	BIND_PROPERTY(sync_to_physics, set_sync_to_physics, is_sync_to_physics_enabled);
}

} // namespace godot
