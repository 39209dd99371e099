// A solid thing that nothing moves: floors and walls.
#include <godot_cpp/classes/static_body3d.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/physics_material.hpp>

ENGINE_CLASS(StaticBody3D)

namespace godot {

ENGINE_RESOURCE_ACCESS(StaticBody3D, PhysicsMaterial, physics_material_override)

void StaticBody3D::_bind_methods() {
	BIND_VALUE(physics_material_override);
	BIND_VALUE(constant_linear_velocity);
}

} // namespace godot
