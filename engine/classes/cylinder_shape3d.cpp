// An upright cylinder about its middle.
#include <godot_cpp/classes/cylinder_shape3d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/space.hpp"

#include <godot_cpp/core/error_macros.hpp>

#include <godot_cpp/core/math.hpp>

// Stores a radius and a height that may be zero but not negative, and reports each change after
// storing it. Collision sees a prism, built afresh from both numbers at each outline() call.
ENGINE_CLASS(CylinderShape3D)

namespace godot {

void CylinderShape3D::set_radius(float p_radius) {
	ERR_FAIL_COND_MSG(p_radius < 0, "CylinderShape3D radius cannot be negative.");
	radius = p_radius;
	engine::ShapeAccess::changed(this);
}
void CylinderShape3D::set_height(float p_height) {
	ERR_FAIL_COND_MSG(p_height < 0, "CylinderShape3D height cannot be negative.");
	height = p_height;
	engine::ShapeAccess::changed(this);
}

engine::Convex CylinderShape3D::outline() const {
	// As good as round for a small engine.
	constexpr int SIDES = 24;
	engine::Convex prism;
	// The upright axis serves twice: as the direction of both caps and as that of the long edges.
	prism.faces = prism.edges = {{0, 1, 0}};
	for (int side = 0; side < SIDES; side++) {
		const double angle = 2.0 * Math_PI * side / SIDES;
		const double x = std::cos(angle), z = std::sin(angle);
		prism.points.push_back({x * radius, height * -0.5, z * radius});
		prism.points.push_back({x * radius, height * 0.5, z * radius});
		// Opposite sides share an axis, so half of them are enough: 24 sides give 48 points but 13
		// face and 13 edge directions.
		if (side < SIDES / 2) {
			const double middle = angle + Math_PI / SIDES;
			prism.faces.push_back({std::cos(middle), 0, std::sin(middle)});
			prism.edges.push_back({-std::sin(middle), 0, std::cos(middle)});
		}
	}
	return prism;
}

void CylinderShape3D::_bind_methods() {
	BIND_VALUE(radius);
	BIND_VALUE(height);
}

} // namespace godot
