// How a surface looks: the base of all materials.
#include <godot_cpp/classes/material.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/core/error_macros.hpp>

// Binds a material's render priority and next pass, and keeps the priority within its limits.
ENGINE_ABSTRACT_CLASS(Material)

namespace godot {

// Both limits are allowed themselves. A value outside them is refused with an error, not clamped,
// and the old priority stays.
void Material::set_render_priority(int32_t p_priority) {
	ERR_FAIL_COND(p_priority < RENDER_PRIORITY_MIN);
	ERR_FAIL_COND(p_priority > RENDER_PRIORITY_MAX);
	render_priority = p_priority;
}

void Material::_bind_methods() {
	BIND_PROPERTY(render_priority, set_render_priority, get_render_priority, PROPERTY_HINT_RANGE, "-128,127,1");
	BIND_PROPERTY(next_pass, set_next_pass, get_next_pass);
	BIND_CONSTANT(RENDER_PRIORITY_MAX);
	BIND_CONSTANT(RENDER_PRIORITY_MIN);
}

} // namespace godot
