// A solid thing that nothing moves: floors and walls.
#include <godot_cpp/classes/static_body2d.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/physics_material.hpp>

ENGINE_CLASS(StaticBody2D)

namespace godot {

ENGINE_RESOURCE_ACCESS(StaticBody2D, PhysicsMaterial, physics_material_override)

void StaticBody2D::_bind_methods() {
	BIND_VALUE(physics_material_override);
	BIND_VALUE(constant_linear_velocity);
}

} // namespace godot
