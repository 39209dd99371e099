// A wheel below a VehicleBody3D. Here it only holds what it is told.
#pragma once

#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class VehicleWheel3D : public Node3D {
	GDCLASS(VehicleWheel3D, Node3D)

public:
	ENGINE_VALUE(float, friction_slip, 10.5f)

protected:
	static void _bind_methods();
};

} // namespace godot
