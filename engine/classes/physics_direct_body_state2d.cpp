// What a body touched. The twins share core/physics/twins/direct_body_state.inl.
#include <godot_cpp/classes/physics_direct_body_state2d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/body.hpp"

#include <godot_cpp/core/error_macros.hpp>

ENGINE_ABSTRACT_CLASS(PhysicsDirectBodyState2D)

namespace godot {

using Self = PhysicsDirectBodyState2D;
using Way = Vector2;

} // namespace godot

#include "core/physics/twins/direct_body_state.inl"
