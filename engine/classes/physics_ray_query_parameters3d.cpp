// A line in the 3D space. The twins share core/physics/twins/ray_question.inl.
#include <godot_cpp/classes/physics_ray_query_parameters3d.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(PhysicsRayQueryParameters3D)

namespace godot {

using Self = PhysicsRayQueryParameters3D;
using Place = Vector3;

} // namespace godot

#include "core/physics/twins/ray_question.inl"
