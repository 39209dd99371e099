// How a body's surface slips and bounces.
#pragma once

#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class PhysicsMaterial : public Resource {
	GDCLASS(PhysicsMaterial, Resource)

	ENGINE_VALUE(float, friction, 1.0f)
	ENGINE_VALUE_AS(bool, rough, set_rough, is_rough, false)
	ENGINE_VALUE(float, bounce, 0.0f)
	ENGINE_VALUE_AS(bool, absorbent, set_absorbent, is_absorbent, false)

protected:
	static void _bind_methods();
};

} // namespace godot
