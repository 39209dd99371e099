// A ball about its middle.
#include <godot_cpp/classes/sphere_shape3d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/space.hpp"

#include <godot_cpp/core/error_macros.hpp>

// Describes a ball to the physics as one point at the origin with a radius around it. A negative
// radius is refused and the old one stays; each accepted one is reported through ShapeAccess.
ENGINE_CLASS(SphereShape3D)

namespace godot {

void SphereShape3D::set_radius(float p_radius) {
	ERR_FAIL_COND_MSG(p_radius < 0, "SphereShape3D radius cannot be negative.");
	radius = p_radius;
	engine::ShapeAccess::changed(this);
}

engine::Convex SphereShape3D::outline() const {
	engine::Convex ball;
	ball.points = {{0, 0, 0}};
	ball.radius = radius;
	return ball;
}

void SphereShape3D::_bind_methods() { BIND_VALUE(radius); }

} // namespace godot
