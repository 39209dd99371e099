// Lets one 2D body slide along a groove in another.
#pragma once

#include <godot_cpp/classes/joint2d.hpp>

namespace godot {

class GrooveJoint2D : public Joint2D {
	GDCLASS(GrooveJoint2D, Joint2D)

	ENGINE_VALUE(float, length, 50.0f)
	ENGINE_VALUE(float, initial_offset, 25.0f)

protected:
	static void _bind_methods();
};

} // namespace godot
