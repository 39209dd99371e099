// An area. The twins share core/physics/twins/area.inl.
#include <godot_cpp/classes/area2d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/space.hpp"

#include <godot_cpp/core/error_macros.hpp>

// Sets Self and Place to the 2D types before the shared area code is included, and starts each
// area monitorable and watching.
ENGINE_CLASS(Area2D)

namespace godot {

using Self = Area2D;
using Place = Node2D;

using engine::Solid;

Area2D::Area2D() : CollisionObject2D(true) {
	solid->monitorable = true;
	solid->set_watching(true);
}

} // namespace godot

#include "core/physics/twins/area.inl"
