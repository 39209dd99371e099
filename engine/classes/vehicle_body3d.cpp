// A car with wheels and an engine.
#include <godot_cpp/classes/vehicle_body3d.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(VehicleBody3D)

namespace godot {

void VehicleBody3D::_bind_methods() {
	BIND_VALUE(engine_force);
	BIND_VALUE(brake);
	BIND_VALUE(steering);
}

} // namespace godot
