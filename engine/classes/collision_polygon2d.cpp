// A polygon as the shape of a body or an area. The twins share core/physics/twins/collision_polygon.inl.
#include <godot_cpp/classes/collision_polygon2d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/outlines.hpp"

#include <godot_cpp/classes/collision_object2d.hpp>
#include <godot_cpp/classes/convex_polygon_shape2d.hpp>
#include <godot_cpp/core/error_macros.hpp>

ENGINE_CLASS(CollisionPolygon2D)

namespace godot {

using Self = CollisionPolygon2D;
using Holder = CollisionObject2D;

CollisionPolygon2D::CollisionPolygon2D() { set_notify_local_transform(true); }

static Ref<Shape2D> shape_of(const PackedVector2Array &p_part, const CollisionPolygon2D &p_polygon) {
	Ref<ConvexPolygonShape2D> shape;
	shape.instantiate();
	shape->set_points(p_part);
	return shape;
}

void CollisionPolygon2D::_bind_methods() {
	BIND_VALUE(polygon);
	BIND_FLAG(disabled);
}

} // namespace godot

#include "core/physics/twins/collision_polygon.inl"
