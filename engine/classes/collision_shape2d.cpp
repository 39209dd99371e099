// A shape of a body or an area. The twins share core/physics/twins/collision_shape.inl.
#include <godot_cpp/classes/collision_shape2d.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/collision_object2d.hpp>
#include <godot_cpp/classes/shape2d.hpp>

ENGINE_CLASS(CollisionShape2D)

namespace godot {

using Self = CollisionShape2D;
using Holder = CollisionObject2D;
using Shape = Shape2D;

CollisionShape2D::CollisionShape2D() { set_notify_local_transform(true); }

} // namespace godot

#include "core/physics/twins/collision_shape.inl"
