// An upright capsule: a cylinder with half a ball at each end.
#include <godot_cpp/classes/capsule_shape3d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/space.hpp"

#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>

// Gives collision code a segment along y thickened by the radius, and lets each setter adjust the
// other size to fit.
ENGINE_CLASS(CapsuleShape3D)

namespace godot {

void CapsuleShape3D::set_radius(float p_radius) {
	ERR_FAIL_COND_MSG(p_radius < 0, "CapsuleShape3D radius cannot be negative.");
	radius = p_radius;
	height = std::max(height, radius * 2.0f);
	engine::ShapeAccess::changed(this);
}
void CapsuleShape3D::set_height(float p_height) {
	ERR_FAIL_COND_MSG(p_height < 0, "CapsuleShape3D height cannot be negative.");
	height = p_height;
	// With radius 2, a height of 3 cuts the radius to 1.5.
	radius = std::min(radius, height * 0.5f);
	engine::ShapeAccess::changed(this);
}

engine::Convex CapsuleShape3D::outline() const {
	// Cannot go below zero while height is at least twice the radius; when they are equal, both
	// points meet and leave a ball.
	const double end = height * 0.5 - radius;
	engine::Convex capsule;
	capsule.points = {{0, -end, 0}, {0, end, 0}};
	capsule.radius = radius;
	capsule.edges = {{0, 1, 0}};
	return capsule;
}

void CapsuleShape3D::_bind_methods() {
	BIND_VALUE(radius);
	BIND_VALUE(height);
}

} // namespace godot
