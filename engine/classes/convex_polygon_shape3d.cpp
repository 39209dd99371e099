// The smallest convex body around some points.
#include <godot_cpp/classes/convex_polygon_shape3d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/outlines.hpp"
#include "core/physics/space.hpp"

// Works out the hull once, when the points are set, and outline() then only copies it. The given
// points stay beside it for the property to return.
ENGINE_CLASS(ConvexPolygonShape3D)

namespace godot {

ConvexPolygonShape3D::ConvexPolygonShape3D() : hull(new engine::Convex) {}
ConvexPolygonShape3D::~ConvexPolygonShape3D() { delete hull; }

void ConvexPolygonShape3D::set_points(const PackedVector3Array &p_points) {
	points = p_points;
	*hull = engine::hull_of(std::vector<engine::Point>(points.ptr(), points.ptr() + points.size()));
	// Comes last, so whoever is told finds the new hull.
	engine::ShapeAccess::changed(this);
}

engine::Convex ConvexPolygonShape3D::outline() const { return *hull; }

void ConvexPolygonShape3D::_bind_methods() { BIND_VALUE(points); }

} // namespace godot
