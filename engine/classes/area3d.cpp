// An area. The twins share core/physics/twins/area.inl.
#include <godot_cpp/classes/area3d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/space.hpp"

#include <godot_cpp/core/error_macros.hpp>

// Sets Self and Place to the 3D types before the shared area code is included, and starts each
// area monitorable and watching.
ENGINE_CLASS(Area3D)

namespace godot {

using Self = Area3D;
using Place = Node3D;

using engine::Solid;

Area3D::Area3D() : CollisionObject3D(true) {
	solid->monitorable = true;
	solid->set_watching(true);
}

} // namespace godot

#include "core/physics/twins/area.inl"
