// A rigid body. The twins share core/physics/twins/rigid_body.inl.
#include <godot_cpp/classes/rigid_body3d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/space.hpp"

#include <godot_cpp/core/error_macros.hpp>

// Gives the shared twin code its 3D types and the conversions between a turn and the engine's
// Point, which is why the .inl is included after all of these are declared.
ENGINE_CLASS(RigidBody3D)

namespace godot {

using Self = RigidBody3D;
using Place = Node3D;
using Way = Vector3;
using Turn = const Vector3 &;
static engine::Point about(Turn p_turn) { return engine::Point(p_turn); }
static Vector3 turn_of(const engine::Point &p_about) { return Vector3(p_about); }

RigidBody3D::RigidBody3D() { solid->body->set_mode(engine::Body::Mode::RIGID); }

} // namespace godot

#include "core/physics/twins/rigid_body.inl"
