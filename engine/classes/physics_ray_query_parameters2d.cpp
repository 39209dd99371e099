// A line in the 2D space. The twins share core/physics/twins/ray_question.inl.
#include <godot_cpp/classes/physics_ray_query_parameters2d.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(PhysicsRayQueryParameters2D)

namespace godot {

using Self = PhysicsRayQueryParameters2D;
using Place = Vector2;

} // namespace godot

#include "core/physics/twins/ray_question.inl"
