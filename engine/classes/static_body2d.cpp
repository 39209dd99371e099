// A solid thing that nothing moves: floors and walls. The twins share core/physics/twins/static_body.inl.
#include <godot_cpp/classes/static_body2d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/space.hpp"

ENGINE_CLASS(StaticBody2D)

namespace godot {

using Self = StaticBody2D;
using Way = Vector2;

} // namespace godot

#include "core/physics/twins/static_body.inl"
