// A circle about its middle.
#include <godot_cpp/classes/circle_shape2d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/space.hpp"

#include <godot_cpp/core/error_macros.hpp>

// Describes a circle as one point widened by the radius, and reports each accepted change of
// radius.
ENGINE_CLASS(CircleShape2D)

namespace godot {

// Zero is allowed; a negative radius is refused and the old one stays.
void CircleShape2D::set_radius(float p_radius) {
	ERR_FAIL_COND_MSG(p_radius < 0, "CircleShape2D radius cannot be negative.");
	radius = p_radius;
	engine::ShapeAccess::changed(this);
}

engine::Convex CircleShape2D::outline() const {
	engine::Convex circle;
	circle.points = {{0, 0, 0}};
	circle.radius = radius;
	return circle;
}

void CircleShape2D::_bind_methods() { BIND_VALUE(radius); }

} // namespace godot
