// A rectangle about its middle.
#include <godot_cpp/classes/rectangle_shape2d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/space.hpp"

#include <godot_cpp/core/error_macros.hpp>

// Describes a rectangle to the physics code by its corners and side directions, and reports each
// accepted size through ShapeAccess.
ENGINE_CLASS(RectangleShape2D)

namespace godot {

void RectangleShape2D::set_size(const Vector2 &p_size) {
	ERR_FAIL_COND_MSG(p_size.x < 0 || p_size.y < 0, "RectangleShape2D size cannot be negative.");
	size = p_size;
	engine::ShapeAccess::changed(this);
}

engine::Convex RectangleShape2D::outline() const {
	// Half sizes, since the middle is the origin: a size of (4, 2) gives corners at x ±2 and y ±1.
	const double x = size.x * 0.5, y = size.y * 0.5;
	engine::Convex rectangle;
	rectangle.points = {{-x, -y, 0}, {x, -y, 0}, {x, y, 0}, {-x, y, 0}};
	rectangle.faces = {{1, 0, 0}, {0, 1, 0}};
	return rectangle;
}

void RectangleShape2D::_bind_methods() { BIND_VALUE(size); }

} // namespace godot
