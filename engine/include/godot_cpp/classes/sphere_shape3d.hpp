// A ball about its middle.
#pragma once

#include <godot_cpp/classes/shape3d.hpp>

namespace godot {

class SphereShape3D : public Shape3D {
	GDCLASS(SphereShape3D, Shape3D)

	float radius = 0.5f;

public:
	void set_radius(float p_radius);
	float get_radius() const { return radius; }

protected:
	static void _bind_methods();
	engine::Convex outline() const override;
};

} // namespace godot
