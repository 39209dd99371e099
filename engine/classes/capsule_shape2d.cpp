// An upright capsule: a rectangle with half a circle at each end.
#include <godot_cpp/classes/capsule_shape2d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/space.hpp"

#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>

// Keeps radius and height in step, so that height is at least twice the radius, and describes the
// capsule as a rounded segment.
ENGINE_CLASS(CapsuleShape2D)

namespace godot {

void CapsuleShape2D::set_radius(float p_radius) {
	ERR_FAIL_COND_MSG(p_radius < 0, "CapsuleShape2D radius cannot be negative.");
	radius = p_radius;
	// With height 30, a radius of 20 raises the height to 40.
	height = std::max(height, radius * 2.0f);
	engine::ShapeAccess::changed(this);
}
void CapsuleShape2D::set_height(float p_height) {
	ERR_FAIL_COND_MSG(p_height < 0, "CapsuleShape2D height cannot be negative.");
	height = p_height;
	radius = std::min(radius, height * 0.5f);
	engine::ShapeAccess::changed(this);
}

engine::Convex CapsuleShape2D::outline() const {
	// Height includes both round ends: height 30 and radius 10 put the points at -5 and 5.
	const double end = height * 0.5 - radius;
	engine::Convex capsule;
	capsule.points = {{0, -end, 0}, {0, end, 0}};
	capsule.radius = radius;
	capsule.faces = {{1, 0, 0}};
	return capsule;
}

void CapsuleShape2D::_bind_methods() {
	BIND_VALUE(radius);
	BIND_VALUE(height);
}

} // namespace godot
