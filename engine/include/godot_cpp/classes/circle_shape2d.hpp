// A circle about its middle.
#pragma once

#include <godot_cpp/classes/shape2d.hpp>

namespace godot {

class CircleShape2D : public Shape2D {
	GDCLASS(CircleShape2D, Shape2D)

	float radius = 10.0f;

public:
	void set_radius(float p_radius);
	float get_radius() const { return radius; }

protected:
	static void _bind_methods();
	engine::Convex outline() const override;
};

} // namespace godot
