// Tells when a part of the 3D world comes onto the screen.
#pragma once

#include <godot_cpp/classes/visual_instance3d.hpp>

namespace godot {

class VisibleOnScreenNotifier3D : public VisualInstance3D {
	GDCLASS(VisibleOnScreenNotifier3D, VisualInstance3D)

	::godot::AABB box = ::godot::AABB(Vector3(-1, -1, -1), Vector3(2, 2, 2));

public:
	void set_aabb(const ::godot::AABB &p_rect) { box = p_rect; }

	::godot::AABB _get_aabb() const override { return box; }

protected:
	static void _bind_methods();
};

} // namespace godot
