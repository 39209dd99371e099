// A part of the 3D world that notices what comes into it.
#pragma once

#include <godot_cpp/classes/collision_object3d.hpp>

namespace godot {

class Area3D : public CollisionObject3D {
	GDCLASS(Area3D, CollisionObject3D)

public:
	Area3D();

	void set_monitoring(bool p_enable);
	bool is_monitoring() const;
	void set_monitorable(bool p_enable);
	bool is_monitorable() const;
	TypedArray<Node3D> get_overlapping_bodies() const;
	TypedArray<Area3D> get_overlapping_areas() const;
	bool has_overlapping_bodies() const;
	bool has_overlapping_areas() const;
	bool overlaps_body(Node *p_body) const;
	bool overlaps_area(Node *p_area) const;

protected:
	static void _bind_methods();
};

} // namespace godot
