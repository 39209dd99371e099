// A polygon as the shape of a body or an area. The twins share core/physics/twins/collision_polygon.inl.
#include <godot_cpp/classes/collision_polygon3d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/outlines.hpp"

#include <godot_cpp/classes/collision_object3d.hpp>
#include <godot_cpp/classes/convex_polygon_shape3d.hpp>
#include <godot_cpp/core/error_macros.hpp>

// Makes convex 3D shapes out of the parts of a flat polygon by giving each part a thickness along
// z. The shared code at the end is compiled against the aliases and shape_of() from here.
ENGINE_CLASS(CollisionPolygon3D)

namespace godot {

using Self = CollisionPolygon3D;
using Holder = CollisionObject3D;

CollisionPolygon3D::CollisionPolygon3D() { set_notify_local_transform(true); }

static Ref<Shape3D> shape_of(const PackedVector2Array &p_part, const CollisionPolygon3D &p_polygon) {
	// Half the depth goes to either side of the polygon's plane: a depth of 2 puts each corner at
	// z = 1 and at z = -1, so 4 corners give 8 points.
	const float front = p_polygon.get_depth() * 0.5f;
	PackedVector3Array points;
	for (const Vector2 &corner : p_part) {
		points.push_back(Vector3(corner.x, corner.y, front));
		points.push_back(Vector3(corner.x, corner.y, -front));
	}
	Ref<ConvexPolygonShape3D> shape;
	shape.instantiate();
	shape->set_points(points);
	return shape;
}

void CollisionPolygon3D::set_depth(float p_depth) {
	depth = p_depth;
	// The depth is part of the points, so shapes made earlier would keep the old one.
	give_shapes();
}

void CollisionPolygon3D::_bind_methods() {
	BIND_VALUE(depth);
	BIND_FLAG(disabled);
	BIND_VALUE(polygon);
}

} // namespace godot

#include "core/physics/twins/collision_polygon.inl"
