// Answers about the 3D world. The twins share core/physics/twins/direct_space_state.inl.
#include <godot_cpp/classes/physics_direct_space_state3d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/queries.hpp"

#include <godot_cpp/classes/physics_point_query_parameters3d.hpp>
#include <godot_cpp/classes/physics_ray_query_parameters3d.hpp>
#include <godot_cpp/classes/physics_shape_query_parameters3d.hpp>
#include <godot_cpp/classes/shape3d.hpp>

// Fits the shared query code to 3D, through the same names as the 2D twin, declared ahead of the
// include.
ENGINE_ABSTRACT_CLASS(PhysicsDirectSpaceState3D)

namespace godot {

using Self = PhysicsDirectSpaceState3D;
using Place = Vector3;
using Shape = Shape3D;
using PointQuery = PhysicsPointQueryParameters3D;
using RayQuery = PhysicsRayQueryParameters3D;
using ShapeQuery = PhysicsShapeQueryParameters3D;

static engine::Space &space() { return engine::Space::of(false); }
// The place is already in the right form and comes back by reference, so a result made from a
// temporary must not be kept beyond that expression.
static const Transform3D &to_space(const Transform3D &p_place) { return p_place; }

} // namespace godot

#include "core/physics/twins/direct_space_state.inl"
