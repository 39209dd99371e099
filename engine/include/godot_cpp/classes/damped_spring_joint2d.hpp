// A spring between two 2D bodies.
#pragma once

#include <godot_cpp/classes/joint2d.hpp>

namespace godot {

class DampedSpringJoint2D : public Joint2D {
	GDCLASS(DampedSpringJoint2D, Joint2D)

	ENGINE_VALUE(float, length, 50.0f)
	ENGINE_VALUE(float, rest_length, 0.0f)
	ENGINE_VALUE(float, stiffness, 20.0f)
	ENGINE_VALUE(float, damping, 1.0f)

protected:
	static void _bind_methods();
};

} // namespace godot
