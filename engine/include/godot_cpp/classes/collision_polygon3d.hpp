// Gives the collision object above it the shape of a polygon, which may be concave, with some depth.
#pragma once

#include <godot_cpp/classes/node3d.hpp>

namespace godot {

class CollisionObject3D;

class CollisionPolygon3D : public Node3D {
	GDCLASS(CollisionPolygon3D, Node3D)

public:
	CollisionPolygon3D();

	void set_polygon(const PackedVector2Array &p_polygon);
	PackedVector2Array get_polygon() const { return polygon; }
	void set_depth(float p_depth);
	float get_depth() const { return depth; }
	void set_disabled(bool p_disabled);
	bool is_disabled() const { return disabled; }

protected:
	static void _bind_methods();
	void _notification(int p_what);

private:
	PackedVector2Array polygon;
	float depth = 1.0f;
	bool disabled = false;
	/// Known while the parent is a collision object.
	CollisionObject3D *object = nullptr;
	uint32_t owner_id = 0;

	void give_shapes();
};

} // namespace godot
