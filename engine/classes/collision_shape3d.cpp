// A shape of a body or an area. The twins share core/physics/twins/collision_shape.inl.
#include <godot_cpp/classes/collision_shape3d.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/collision_object3d.hpp>
#include <godot_cpp/classes/shape3d.hpp>

ENGINE_CLASS(CollisionShape3D)

namespace godot {

using Self = CollisionShape3D;
using Holder = CollisionObject3D;
using Shape = Shape3D;

CollisionShape3D::CollisionShape3D() { set_notify_local_transform(true); }

} // namespace godot

#include "core/physics/twins/collision_shape.inl"
