// A box about its middle.
#include <godot_cpp/classes/box_shape3d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/space.hpp"

#include <godot_cpp/core/error_macros.hpp>

// Keeps the size of a box and gives its corners and directions as a convex outline.
ENGINE_CLASS(BoxShape3D)

namespace godot {

void BoxShape3D::set_size(const Vector3 &p_size) {
	ERR_FAIL_COND_MSG(p_size.x < 0 || p_size.y < 0 || p_size.z < 0, "BoxShape3D size cannot be negative.");
	size = p_size;
	engine::ShapeAccess::changed(this);
}

engine::Convex BoxShape3D::outline() const {
	engine::Convex box;
	// A size of (2, 4, 6) gives corners at ±1, ±2, ±3.
	for (const double x : {-0.5, 0.5}) {
		for (const double y : {-0.5, 0.5}) {
			for (const double z : {-0.5, 0.5}) {
				box.points.push_back({size.x * x, size.y * y, size.z * z});
			}
		}
	}
	// Opposite faces and parallel edges share a direction, so three are enough.
	box.faces = box.edges = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
	return box;
}

void BoxShape3D::_bind_methods() { BIND_VALUE(size); }

} // namespace godot
