// How a body's surface slips and bounces.
#include <godot_cpp/classes/physics_material.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(PhysicsMaterial)

namespace godot {

void PhysicsMaterial::_bind_methods() {
	BIND_VALUE(friction, PROPERTY_HINT_RANGE, "0,1,0.01,or_greater");
	BIND_FLAG(rough);
	BIND_VALUE(bounce, PROPERTY_HINT_RANGE, "0,1,0.01,or_greater");
	BIND_FLAG(absorbent);
}

} // namespace godot
