// A rigid body. The twins share core/physics/twins/rigid_body.inl.
#include <godot_cpp/classes/rigid_body2d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/space.hpp"

#include <godot_cpp/classes/physics_material.hpp>
#include <godot_cpp/core/error_macros.hpp>

ENGINE_CLASS(RigidBody2D)

namespace godot {

using Self = RigidBody2D;
using Place = Node2D;

} // namespace godot

#include "core/physics/twins/rigid_body.inl"
