// The smallest convex body around some points.
#pragma once

#include <godot_cpp/classes/shape3d.hpp>

namespace godot {

class ConvexPolygonShape3D : public Shape3D {
	GDCLASS(ConvexPolygonShape3D, Shape3D)

	PackedVector3Array points;
	/// Made once, since bodies ask for it whenever they move.
	engine::Convex *const hull;

public:
	ConvexPolygonShape3D();
	~ConvexPolygonShape3D() override;

	void set_points(const PackedVector3Array &p_points);
	PackedVector3Array get_points() const { return points; }

protected:
	static void _bind_methods();
	engine::Convex outline() const override;
};

} // namespace godot
