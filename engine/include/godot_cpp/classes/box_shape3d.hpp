// A box about its middle.
#pragma once

#include <godot_cpp/classes/shape3d.hpp>

namespace godot {

// Holds a box's full edge lengths and gives its convex outline for collisions. The default size
// puts the corners at 0.5 on either side of the middle.
class BoxShape3D : public Shape3D {
	GDCLASS(BoxShape3D, Shape3D)

	Vector3 size = Vector3(1, 1, 1);

public:
	void set_size(const Vector3 &p_size);
	Vector3 get_size() const { return size; }

protected:
	static void _bind_methods();
	engine::Convex outline() const override;
};

} // namespace godot
