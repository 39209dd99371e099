// The smallest convex polygon around some points.
#pragma once

#include <godot_cpp/classes/shape2d.hpp>

namespace godot {

class ConvexPolygonShape2D : public Shape2D {
	GDCLASS(ConvexPolygonShape2D, Shape2D)

	PackedVector2Array points;
	/// Made once, since bodies ask for it whenever they move.
	engine::Convex *const hull;

public:
	ConvexPolygonShape2D();
	~ConvexPolygonShape2D() override;

	void set_points(const PackedVector2Array &p_points);
	PackedVector2Array get_points() const { return points; }

protected:
	static void _bind_methods();
	engine::Convex outline() const override;
};

} // namespace godot
