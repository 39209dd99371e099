// A rigid body. The twins share core/physics/twins/rigid_body.inl.
#include <godot_cpp/classes/rigid_body3d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/space.hpp"

#include <godot_cpp/classes/physics_material.hpp>
#include <godot_cpp/core/error_macros.hpp>

ENGINE_CLASS(RigidBody3D)

namespace godot {

using Self = RigidBody3D;
using Place = Node3D;

} // namespace godot

#include "core/physics/twins/rigid_body.inl"
