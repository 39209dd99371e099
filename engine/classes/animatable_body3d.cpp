// A solid thing that a script or an animation moves: doors and lifts. The twins share core/physics/twins/animatable_body.inl.
#include <godot_cpp/classes/animatable_body3d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/space.hpp"

ENGINE_CLASS(AnimatableBody3D)

namespace godot {

using Self = AnimatableBody3D;

AnimatableBody3D::AnimatableBody3D() {
	solid->body->set_mode(engine::Body::Mode::KINEMATIC);
	set_notify_local_transform(true);
}

} // namespace godot

#include "core/physics/twins/animatable_body.inl"
