// A wheel of a car.
#include <godot_cpp/classes/vehicle_wheel3d.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(VehicleWheel3D)

namespace godot {

void VehicleWheel3D::_bind_methods() { BIND_PROPERTY(wheel_friction_slip, set_friction_slip, get_friction_slip); }

} // namespace godot
