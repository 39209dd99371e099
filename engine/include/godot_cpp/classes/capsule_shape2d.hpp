// An upright capsule: a rectangle with half a circle at each end.
#pragma once

#include <godot_cpp/classes/shape2d.hpp>

namespace godot {

class CapsuleShape2D : public Shape2D {
	GDCLASS(CapsuleShape2D, Shape2D)

	float radius = 10.0f;
	float height = 30.0f;

public:
	void set_radius(float p_radius);
	float get_radius() const { return radius; }
	void set_height(float p_height);
	float get_height() const { return height; }

protected:
	static void _bind_methods();
	engine::Convex outline() const override;
};

} // namespace godot
