// Answers about the 2D world. The twins share core/physics/twins/direct_space_state.inl.
#include <godot_cpp/classes/physics_direct_space_state2d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/queries.hpp"

#include <godot_cpp/classes/physics_point_query_parameters2d.hpp>
#include <godot_cpp/classes/physics_ray_query_parameters2d.hpp>
#include <godot_cpp/classes/physics_shape_query_parameters2d.hpp>
#include <godot_cpp/classes/shape2d.hpp>

// Fits the shared query code to 2D. The aliases and helpers here are what the included .inl builds
// on, so they have to stand before the include.
ENGINE_ABSTRACT_CLASS(PhysicsDirectSpaceState2D)

namespace godot {

using Self = PhysicsDirectSpaceState2D;
using Place = Vector2;
using Shape = Shape2D;
using PointQuery = PhysicsPointQueryParameters2D;
using RayQuery = PhysicsRayQueryParameters2D;
using ShapeQuery = PhysicsShapeQueryParameters2D;

// True picks the 2D space; the 3D twin passes false.
static engine::Space &space() { return engine::Space::of(true); }
// Both twins hand on a Transform3D, so a 2D place is turned into one.
static Transform3D to_space(const Transform2D &p_place) { return engine::upright(p_place); }

} // namespace godot

#include "core/physics/twins/direct_space_state.inl"
