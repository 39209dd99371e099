// A solid thing that a script or an animation moves: doors and lifts. The twins share core/physics/twins/animatable_body.inl.
#include <godot_cpp/classes/animatable_body2d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/space.hpp"

ENGINE_CLASS(AnimatableBody2D)

namespace godot {

using Self = AnimatableBody2D;

AnimatableBody2D::AnimatableBody2D() {
	solid->body->set_mode(engine::Body::Mode::KINEMATIC);
	set_notify_local_transform(true);
}

} // namespace godot

#include "core/physics/twins/animatable_body.inl"
