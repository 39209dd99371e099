// A rigid body. The twins share core/physics/twins/rigid_body.inl.
#include <godot_cpp/classes/rigid_body2d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/space.hpp"

#include <godot_cpp/core/error_macros.hpp>

ENGINE_CLASS(RigidBody2D)

namespace godot {

using Self = RigidBody2D;
using Place = Node2D;
using Way = Vector2;
using Turn = float;
/// The flat world turns about the axis that looks at the viewer.
static engine::Point about(Turn p_turn) { return {0, 0, p_turn}; }
static Turn turn_of(const engine::Point &p_about) { return (float)p_about.z; }

RigidBody2D::RigidBody2D() { solid->body->set_mode(engine::Body::Mode::RIGID); }

} // namespace godot

#include "core/physics/twins/rigid_body.inl"
