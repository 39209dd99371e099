// An upright cylinder about its middle.
#pragma once

#include <godot_cpp/classes/shape3d.hpp>

namespace godot {

// Keeps two measures, a radius of 0.5 and a height of 2.0 until they are set, and answers the base
// class with a convex outline.
class CylinderShape3D : public Shape3D {
	GDCLASS(CylinderShape3D, Shape3D)

	float radius = 0.5f;
	float height = 2.0f;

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
