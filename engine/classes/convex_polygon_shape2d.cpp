// The smallest convex polygon around some points.
#include <godot_cpp/classes/convex_polygon_shape2d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/outlines.hpp"
#include "core/physics/space.hpp"

// Keeps the points as given beside the outline worked out from them, so that outline() only copies
// a ready result. Each set_points() replaces both and then reports the change to the physics side.
ENGINE_CLASS(ConvexPolygonShape2D)

namespace godot {

ConvexPolygonShape2D::ConvexPolygonShape2D() : hull(new engine::Convex) {}
ConvexPolygonShape2D::~ConvexPolygonShape2D() { delete hull; }

void ConvexPolygonShape2D::set_points(const PackedVector2Array &p_points) {
	points = p_points;
	*hull = engine::outline_of_polygon(points);
	engine::ShapeAccess::changed(this);
}

engine::Convex ConvexPolygonShape2D::outline() const { return *hull; }

void ConvexPolygonShape2D::_bind_methods() { BIND_VALUE(points); }

} // namespace godot
