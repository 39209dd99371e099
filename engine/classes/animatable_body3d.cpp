// A solid thing that a script or an animation moves: doors and lifts.
#include <godot_cpp/classes/animatable_body3d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/space.hpp"

ENGINE_CLASS(AnimatableBody3D)

namespace godot {

AnimatableBody3D::AnimatableBody3D() { solid->body->set_mode(engine::Body::Mode::KINEMATIC); }

void AnimatableBody3D::_bind_methods() {
	BIND_PROPERTY(sync_to_physics, set_sync_to_physics, is_sync_to_physics_enabled);
}

} // namespace godot
