// A solid thing that nothing moves: floors and walls. The twins share core/physics/twins/static_body.inl.
#include <godot_cpp/classes/static_body3d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/space.hpp"

ENGINE_CLASS(StaticBody3D)

namespace godot {

using Self = StaticBody3D;
using Way = Vector3;

} // namespace godot

#include "core/physics/twins/static_body.inl"
