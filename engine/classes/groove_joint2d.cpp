// Lets one 2D body slide along a groove in another.
#include <godot_cpp/classes/groove_joint2d.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(GrooveJoint2D)

namespace godot {

void GrooveJoint2D::_bind_methods() {
	BIND_VALUE(length);
	BIND_VALUE(initial_offset);
}

} // namespace godot
