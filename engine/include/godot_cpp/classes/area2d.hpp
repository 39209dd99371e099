// A part of the 2D world that notices what comes into it.
#pragma once

#include <godot_cpp/classes/collision_object2d.hpp>

namespace godot {

class Area2D : public CollisionObject2D {
	GDCLASS(Area2D, CollisionObject2D)

public:
	Area2D();

	void set_monitoring(bool p_enable);
	bool is_monitoring() const;
	void set_monitorable(bool p_enable);
	bool is_monitorable() const;
	TypedArray<Node2D> get_overlapping_bodies() const;
	TypedArray<Area2D> get_overlapping_areas() const;
	bool has_overlapping_bodies() const;
	bool has_overlapping_areas() const;
	bool overlaps_body(Node *p_body) const;
	bool overlaps_area(Node *p_area) const;

protected:
	static void _bind_methods();
};

} // namespace godot
